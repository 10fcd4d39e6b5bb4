// The editor with a simulated pad of 24 keys that describes itself as real ones do. It answers each line of
// its input with one: "press N" with the last command that the pad got, and the title of a row of the palette
// with where that is on the screen, once it is scrolled into sight.

#include "Editor/Application/EditorDelegate.h"
#include "Engine/GantrixHelper.h"
#include "Kit/Look.h"
#include "Peribus/Peribus.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Preferences.h"
#include "Platform/Simulated/SimulatedMachine.h"
#include "Support/HIDModels.h"

#include <QApplication>
#include <QListWidget>
#include <QSocketNotifier>

#include <iostream>

using namespace Platform;

static void tellPlaceOfRow(const QString &title)
{
    QPoint place;
    for (QWidget *widget : QApplication::allWidgets()) {
        auto *list = qobject_cast<QListWidget *>(widget);
        if (const auto *row = list && list->isVisible() ? list->findItems(title, {}).value(0) : nullptr) {
            list->scrollToItem(row);
            place = list->viewport()->mapToGlobal(list->visualItemRect(row).center());
        }
    }
    std::cout << place.x() << ' ' << place.y() << std::endl;
}

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    UserDefaults::start(editorIdentifier, application.arguments());
    LinuxMachine real;
    SimulatedMachine machine(real.clock(), real.mainLoop());
    SimulatedHID pad(machine, HIDModels::truePad());
    pad.attach();
    Look::install();
    const EditorDelegate editor;

    QSocketNotifier input(0, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [&] {
        std::string line;
        if (!std::getline(std::cin, line))
            return real.mainLoop().stop(0);
        if (!line.starts_with("press "))
            return tellPlaceOfRow(line.c_str());
        pad.set(9, quint32(std::stoi(line.substr(6))), 1);
        const auto answer = [&] {
            std::cout << pad.written().back().report.first(3).toHex(' ').constData() << std::endl;
        };
        real.mainLoop().callLater([answer] { // after what the press writes
            Peribus::sharedManager().devices().front()->hidDevice()->tasks().add(answer);
        });
    });
    return real.mainLoop().run();
}

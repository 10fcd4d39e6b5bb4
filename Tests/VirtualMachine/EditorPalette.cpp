// The editor, which tells of the devices in its palette, with a star at the selected one, whenever that
// changes.

#include "Basics/ProductFolder.h"
#include "Editor/Application/EditorDelegate.h"
#include "Engine/GantrixHelper.h"
#include "Kit/Look.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/OwnPrograms.h"
#include "Platform/Preferences.h"

#include <QApplication>
#include <QListWidget>
#include <QTimer>

#include <cstdio>

using namespace Platform;

namespace
{

void tellOfSources()
{
    static QByteArray told;
    for (const QWidget *widget : QApplication::allWidgets()) {
        const auto *list = qobject_cast<const QListWidget *>(widget);
        if (!list || !list->isVisible() || list->accessibleName() != "Sources")
            continue;
        QStringList rows;
        for (int row = 0; row < list->count(); ++row)
            rows << (list->item(row)->isSelected() ? "*" : "") + list->item(row)->text();
        const QByteArray line = "Sources: " + rows.join(", ").toUtf8();
        if (std::exchange(told, line) != line)
            std::printf("%s\n", line.data());
        std::fflush(stdout);
    }
}

} // namespace

int main(int argc, char **argv)
{
    const QApplication application(argc, argv);
    makeApplicationSupportFolder();
    OwnPrograms::announce(editorIdentifier);
    UserDefaults::start(editorIdentifier, QApplication::arguments());
    LinuxMachine machine;
    Look::install();
    const EditorDelegate editor("");

    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, tellOfSources);
    timer.start(100);
    return machine.mainLoop().run();
}

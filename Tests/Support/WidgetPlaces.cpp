// Loaded into the editor: answers each line of its input, the accessible name of a widget, with where that is
// on the screen, and whether the focus is in it. One that takes no clicks yet is nowhere.

#include <QApplication>
#include <QSocketNotifier>
#include <QWidget>

#include <iostream>

static void answer()
{
    std::string name;
    std::getline(std::cin, name);
    QRect place;
    bool hasFocus = false;
    for (QWidget *each : QApplication::allWidgets())
        if (each->accessibleName() == name.c_str() && each->isVisible() && each->isEnabled() &&
            each->window()->rect().intersects(QRect(each->mapTo(each->window(), QPoint()), each->size()))) {
            place = QRect(each->mapToGlobal(QPoint()), each->size());
            hasFocus = each->isAncestorOf(QApplication::focusWidget());
        }
    std::cout << place.x() << ' ' << place.y() << ' ' << place.width() << ' ' << place.height() << ' '
              << hasFocus << std::endl;
}

static void listen()
{
    qunsetenv("LD_PRELOAD"); // for programs that the editor starts
    auto *input = new QSocketNotifier(0, QSocketNotifier::Read, qApp);
    QObject::connect(input, &QSocketNotifier::activated, [=] {
        std::cin.peek();
        std::cin ? answer() : input->setEnabled(false);
    });
}

Q_COREAPP_STARTUP_FUNCTION(listen)

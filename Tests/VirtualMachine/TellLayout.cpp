// Tells on the user's bus which keyboard layout is on, as desktops do. Each number on standard input chooses
// another.

#include "Support/LayoutServices.h"

#include <QCoreApplication>

#include <unistd.h>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    LayoutServices services(1);
    const QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [&] {
        char line[2];
        if (::read(STDIN_FILENO, line, sizeof(line)) == sizeof(line))
            services.choose(line[0] - '0');
    });
    return QCoreApplication::exec();
}

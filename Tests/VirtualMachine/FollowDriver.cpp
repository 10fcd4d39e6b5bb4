// Tells the driver's status whenever it changes, as the editor shows it.

#include "Devices/Sources/SourceController.h"
#include "Devices/UsedDevices.h"
#include "Engine/DriverState.h"
#include "Platform/Linux/LinuxMachine.h"

#include <QCoreApplication>

#include <cstdio>

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    Platform::LinuxMachine machine;
    useOwnChoiceOfDevices();
    SourceController::sharedSourceController();

    QString before;
    const auto tell = [&] {
        const auto [status, failures] = driverState();
        const QString line = QString("Status %1: %2").arg(status).arg(failures.join(' '));
        if (std::exchange(before, line) != line)
            std::printf("%s\n", qPrintable(line));
        std::fflush(stdout);
    };
    Platform::Observations observations;
    observeDriverState(observations, tell);
    tell();
    return machine.mainLoop().run();
}

#include "Basics/LogManager.h"
#include "Basics/ProductFolder.h"
#include "Devices/UsedDevices.h"
#include "Editor/Application/EditorController.h"
#include "Editor/Application/EditorDelegate.h"
#include "Engine/GantrixHelper.h"
#include "Kit/Look.h"
#include "PadInEditor.h"
#include "Peribus/Peribus.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/LocalCalls.h"
#include "Platform/OwnPrograms.h"
#include "Platform/Preferences.h"

#include <QApplication>

#include <cstdio>

using namespace Platform;

namespace
{

constexpr auto usage = R"(Gantrix [--simulated | --check] [-UseStderr YES]

The editor. It runs your programming while it is open; GantrixHelper does so while it is not.

    --simulated      runs on a simulated machine, with a pad whose buttons are the keys 1 to 8
    --check          only looks for a device to program; exit code 0 when there is one
    -UseStderr YES   writes the log to the terminal
)";

int lookForDevice()
{
    LinuxMachine machine;
    MainLoop &mainLoop = machine.mainLoop();
    useOwnChoiceOfDevices();
    const Peribus &peribus = Peribus::sharedManager();
    const auto report = [&] {
        const bool isThere = std::ranges::count(peribus.devices(), vendorOfPads, &HIDDevice::vendorID);
        for (const QString &problem : machine.hid().problems())
            std::printf("%s\n", qPrintable(problem));
        if (!isThere)
            std::printf("No device that can be programmed is plugged in.\n");
        mainLoop.stop(!isThere);
    };
    // Devices are found in one turn of the main loop and read in the next.
    mainLoop.callLater([&] { mainLoop.callLater(report); });
    return mainLoop.run();
}

} // namespace

int main(int argc, char **argv)
{
    const QByteArray first = argv[argc > 1];
    if (first == "--help" || first == "-h")
        return std::fputs(usage, stdout) < 0;
    if (first == "--check") {
        const QCoreApplication application(argc, argv);
        return lookForDevice();
    }
    QApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    makeApplicationSupportFolder();
    const QString socketPath = applicationSupportFolder() + "/Gantrix";
    // First of all, so that the windowless program steps back while the editor gets ready.
    if (!OwnPrograms::announce(editorIdentifier)) {
        std::fprintf(stderr, "The editor is open already.\n");
        callLocally(socketPath, "open", 1);
        return 0;
    }
    UserDefaults::start(editorIdentifier, arguments);

    LinuxMachine machine;
    std::optional<SimulatedMachine> simulated;
    std::optional<PadInEditor> pad;
    if (arguments.contains("--simulated"))
        pad.emplace(simulated.emplace(machine.clock(), machine.mainLoop()));
    if (!UserDefaults::isOn("EditorDelegate_LogToConsole"))
        LogManager::sharedManager().setLogFile("Gantrix");
    Look::install();
    QApplication::setWindowIcon(Look::toolIcon("BackgroundLogo"));

    const EditorDelegate editor(simulated ? QString() : application.applicationDirPath() + "/GantrixHelper");
    const LocalCallServer secondStarts(socketPath, [](const QByteArray &) {
        if (EditorController *window = EditorController::sharedController())
            window->doOpenWindow();
        return QByteArray();
    });
    return machine.mainLoop().run();
}

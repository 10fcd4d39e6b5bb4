#include "Engine/GantrixHelper.h"
#include "Basics/LogManager.h"
#include "Basics/ProductFolder.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Linux/LoginEnd.h"
#include "Platform/Preferences.h"
#include "Platform/ProcessEnd.h"

#include <QCoreApplication>

#include <cstdio>

namespace
{

constexpr auto usage = R"(GantrixHelper [--check] [--until-logout] [-UseStderr YES]

Runs your programming without a window, until it gets the signal TERM or INT (Ctrl+C). It steps
back while the editor runs. Started a second time, it has the first read the programming again.

    --check          only tells what would keep it from being of use; exit code 0 when nothing does
    --until-logout   ends when you log out
    -UseStderr YES   writes the log to the terminal

The programming is in %s
The log is in %s
)";

int run(const QStringList &arguments)
{
    for (const QString &argument : arguments) {
        const bool asksForHelp = argument == "--help" || argument == "-h";
        if (asksForHelp || (argument.startsWith("--") && argument != "--check" && argument != untilLogout)) {
            std::fprintf(asksForHelp ? stdout : stderr, usage, qPrintable(applicationSupportFolder()),
                         qPrintable(LogManager::logFolder()));
            return asksForHelp ? 0 : 2;
        }
    }
    Platform::UserDefaults::start("com.halvex.GantrixHelper", arguments);
    Platform::LinuxMachine machine;
    std::optional<Platform::LoginEnd> loginEnd;
    if (arguments.contains(untilLogout))
        loginEnd.emplace([&machine] { machine.mainLoop().stop(); });
    return arguments.contains("--check") ? GantrixHelper::check() : GantrixHelper::run();
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv); // stays, for threads that still run
    Platform::endProcess(run(application.arguments()));
}

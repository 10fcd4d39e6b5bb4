#include "Platform/Simulated/SimulatedOtherPrograms.h"

#include "Platform/Bundle.h"
#include "Platform/Folders.h"
#include "Platform/Machine.h"

namespace Platform
{

/// The home folder of a simulated user lies elsewhere in every run.
static QString withTilde(QString text) { return text.replace(Folders::home() + '/', "~/"); }

Launcher::Opening SimulatedOtherPrograms::opening(const QUrl &resource, const QString &application) const
{
    return [=, this] {
        desktop_.record(withTilde("open " + resource.toString(QUrl::PreferLocalFile) +
                                  (application.isEmpty() ? "" : " with " + application)));
        return true;
    };
}

QString SimulatedOtherPrograms::pathOfProgram(const QString &name) const
{
    return commands.contains(name) ? "/usr/bin/" + name : QString();
}

std::unique_ptr<RunningCommand> SimulatedOtherPrograms::runCommand(const QStringList &command, double,
                                                                   Finished finished)
{
    struct Run : RunningCommand {
        Timer end;
    };
    commandsRun << command;
    const CommandResult unknown{
        .failure = Bundle::localized("The simulated machine does not run %1.").arg(command.first()),
        .hasEnded = false};
    const CommandResult result = answer ? answer(command) : commands.value(command.first(), unknown);
    auto running = std::make_unique<Run>();
    running->end.startOnce(
        now(), [=] { finished(result); }, WhileModal::Fire);
    return running;
}

void SimulatedOtherPrograms::run(const Script &script, std::function<void(const Outcome &)> finished)
{
    desktop_.record("script " + (script.path.isEmpty() ? script.source.trimmed().section('\n', -1)
                                                       : withTilde(script.path)));
    runs_.remove_if([](const Timer &timer) { return !timer.isValid(); });
    runs_.emplace_back().startOnce(
        now() + scriptSeconds, [finished, outcome = outcome] { finished(outcome); }, WhileModal::Fire);
}

} // namespace Platform

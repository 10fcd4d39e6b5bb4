#pragma once

#include "Platform/Launcher.h"
#include "Platform/ScriptComponent.h"
#include "Platform/Simulated/SimulatedDesktop.h"
#include "Platform/Sounds.h"
#include "Platform/Timer.h"

#include <list>

namespace Platform
{

/// Starts no program, but writes among the desktop's events what it is asked for: "open /home/a.txt", "open
/// https://example.org with /bin/browser", "sound alert", "sound /home/a.wav", "script /home/a.sh" and, for a
/// script without a file, its last line: "script echo 1". The public members are what the program is told.
class SimulatedOtherPrograms : public Launcher, public Sounds, public ScriptComponent
{
public:
    explicit SimulatedOtherPrograms(SimulatedDesktop &desktop) : desktop_(desktop) {}

    QStringList applications; ///< which open everything
    QMap<Place, QStringList> installedSounds;
    Outcome outcome;                       ///< of the scripts that start from now on
    double scriptSeconds = 0;              ///< how long they take
    QMap<QString, CommandResult> commands; ///< the programs that are installed, and what they answer
    std::function<CommandResult(const QStringList &command)> answer; ///< in place of these
    QList<QStringList> commandsRun;

    Opening opening(const QUrl &resource, const QString &application) const override;
    QStringList applicationsFor(const QUrl &) const override { return applications; }
    QString pathOfProgram(const QString &name) const override;
    bool isInstalled(const QString &path) const override { return path.contains("/bin/"); }
    std::unique_ptr<RunningCommand> runCommand(const QStringList &command, double secondsAtMost,
                                               Finished finished) override;

    std::function<void()> playing(const QString &path) override
    {
        return [this, path] { desktop_.record("sound " + (path.isEmpty() ? "alert" : path)); };
    }
    QStringList soundsIn(Place place) const override { return installedSounds.value(place); }

    void run(const Script &script, std::function<void(const Outcome &)> finished) override;
    void endAll() override { runs_.clear(); }

private:
    SimulatedDesktop &desktop_;
    std::list<Timer> runs_;
};

} // namespace Platform

#pragma once

#include <QStringList>
#include <QUrl>

#include <functional>
#include <memory>

namespace Platform
{

struct CommandResult {
    QByteArray output = {}; ///< also of one that failed
    QString failure = {};   ///< why it could not start or did not end well; empty when it did
    bool hasEnded = true;   ///< by itself, well or not
};

/// A command that runs. When this object goes the command is ended, and nobody is told.
class RunningCommand
{
public:
    virtual ~RunningCommand() = default;
};

/// Opens files, folders, applications and addresses. An application is named by the path of its desktop file
/// or of its program. It outlives the machine, for threads that still wait for a file then.
class Launcher
{
public:
    virtual ~Launcher() = default;

    /// Looks for what opens the resource: without an application, the user's default one. From any thread,
    /// since that can take long. What it answers is for the main thread, and doesn't wait: it opens the
    /// resource, and answers whether something was started. The log tells why not.
    using Opening = std::function<bool()>;
    virtual Opening opening(const QUrl &resource, const QString &application) const = 0;
    bool open(const QUrl &resource) const { return opening(resource, {})(); }

    /// Those that say they can open it, the default one first. From any thread.
    virtual QStringList applicationsFor(const QUrl &resource) const = 0;

    /// Where the system's program of that name is; empty when it is not installed.
    virtual QString pathOfProgram(const QString &name) const = 0;
    /// Whether there is a program at that place. From any thread.
    virtual bool isInstalled(const QString &path) const = 0;
    /// Runs such a program with its arguments, without a shell, and ends it when its time is up. Answers
    /// once, in a later turn of the main loop.
    using Finished = std::function<void(const CommandResult &)>;
    [[nodiscard]] virtual std::unique_ptr<RunningCommand>
    runCommand(const QStringList &command, double secondsAtMost, Finished finished) = 0;
};

} // namespace Platform

#include "Platform/ChildProcess.h"

#include <QFileInfo>
#include <QProcess>

namespace Platform
{

bool isExecutableFile(const QString &path)
{
    const QFileInfo file(path);
    return file.isFile() && file.isExecutable();
}

QStringList withoutWaiting(const QStringList &command)
{
    return QStringList{"/bin/sh", "-c", R"(exec "$0" "$@")"} + command;
}

static bool startDetached(const QString &path, const QStringList &arguments, const QString &errors)
{
    QProcess process;
    process.setProgram(path);
    process.setArguments(arguments);
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(errors);
    return process.startDetached();
}

bool startDetached(const QString &path, const QStringList &arguments)
{
    // Our own log must not fill with what other programs have to say.
    return startDetached(path, arguments, QProcess::nullDevice());
}

bool startWithoutWaiting(const QStringList &command, const QString &folder)
{
    // Only the shell has our log open, and says so when it could not become the program. Bash has to go
    // on for that, and to have the log back.
    static const QString line = R"([ -z "$BASH_VERSION" ] || shopt -s execfail
                                   trap 'echo "$(date "+%F %T %z") ${1##*/} could not be started" >&2' EXIT
                                   { cd "${0:-.}"; exec "$@"; } 2>/dev/null)";
    return startDetached("/bin/sh", QStringList{"-c", line, folder} + command, {});
}

bool startOpener(const QStringList &command)
{
    static const QString line = R"("$0" "$@" 2>/dev/null ||
                                   echo "$(date "+%F %T %z") ${0##*/} could not open an item" >&2)";
    return startDetached("/bin/sh", QStringList{"-c", line} + command, {});
}

std::optional<ProcessResult> runProcess(const QString &path, const QStringList &arguments,
                                        double secondsAtMost)
{
    QProcess process;
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    process.start(path, arguments);
    // An end that was in time is also found when it came before the wait.
    if (!process.waitForFinished(int(secondsAtMost * 1000)) && process.state() != QProcess::NotRunning) {
        process.kill();
        process.waitForFinished();
        return {};
    }
    if (process.error() == QProcess::FailedToStart || process.exitStatus() == QProcess::CrashExit)
        return {};
    return ProcessResult{process.exitCode(), process.readAllStandardOutput()};
}

} // namespace Platform

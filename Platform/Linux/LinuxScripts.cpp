#include "Platform/Linux/LinuxScripts.h"

#include "Platform/ChildProcess.h"
#include "Platform/Folders.h"
#include "Platform/Linux/LinuxProcesses.h"
#include "Platform/Log.h"
#include "Platform/ReadInTime.h"

#include <QFileInfo>
#include <QProcess>
#include <QSocketNotifier>
#include <QTemporaryFile>

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <map>
#include <set>
#include <utility>
#include <vector>

namespace Platform
{

namespace
{

/// A repeating block in front of a script that never ends must not fill the machine with processes.
constexpr qsizetype mostRuns = 64;
/// Of what a script prints only the end matters.
constexpr qsizetype mostBytes = 16 * 1024;
/// A script that waits for a network share that hangs can't even be killed.
constexpr int longestEnd = 250;

QString pathOfFile(int file) { return "/proc/self/fd/" + QString::number(file); }

/// Has the pipe read also after our end: most programs end when nobody reads any more what they write.
void leaveToOthers(const QString &pipe)
{
    QProcess reader;
    reader.setProgram("/bin/cat");
    reader.setStandardInputFile(pipe);
    reader.setStandardOutputFile(QProcess::nullDevice());
    reader.setStandardErrorFile(QProcess::nullDevice());
    if (!reader.startDetached())
        logFailed("startDetached", reader.program());
}

/// What a script writes to one of its files, which the programs that it leaves running have too.
class Output
{
public:
    Output()
    {
        if (::pipe2(ends_, O_CLOEXEC) != 0)
            return;
        ::fcntl(ends_[0], F_SETFL, O_NONBLOCK);
        notifier_ = std::make_unique<QSocketNotifier>(ends_[0], QSocketNotifier::Read);
        QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] { read(); });
    }
    ~Output()
    {
        wasPassedOn();
        read();
        if (notifier_ && notifier_->isEnabled())
            leaveToOthers(pathOfFile(ends_[0]));
        notifier_.reset();
        ::close(ends_[0]);
        ::close(ends_[1]);
    }
    Output(const Output &) = delete;
    Output &operator=(const Output &) = delete;

    QString pathToWrite() const { return pathOfFile(ends_[1]); }
    void wasPassedOn() { ::close(std::exchange(ends_[1], -1)); }

    QString text()
    {
        read();
        return QString::fromUtf8(end_).trimmed();
    }

private:
    /// What is there now: another program may write without end.
    void read()
    {
        QByteArray written(::fcntl(ends_[0], F_GETPIPE_SZ), Qt::Uninitialized);
        const ssize_t length = ::read(ends_[0], written.data(), size_t(written.size()));
        if (length > 0)
            end_ = (end_ + written.first(length)).right(mostBytes);
        else if (length == 0)
            notifier_->setEnabled(false); // nobody has the file any more
    }

    int ends_[2] = {-1, -1};
    std::unique_ptr<QSocketNotifier> notifier_;
    QByteArray end_;
};

struct Run : QProcess {
    explicit Run(QObject *parent) : QProcess(parent)
    {
        setStandardInputFile(nullDevice());
        setStandardOutputFile(output.pathToWrite());
        setStandardErrorFile(errors.pathToWrite());
        if (QFileInfo(Folders::home()).isDir())
            setWorkingDirectory(Folders::home());
        setChildProcessModifier([] {
            // Also without our terminal: a group beside ours that asks there for a password never goes on.
            ::setsid();
            // Whoever starts us with "&" has us ignore keys, which tells what a script starts so.
            ::signal(SIGINT, SIG_DFL);
            ::signal(SIGQUIT, SIG_DFL);
        });
    }

    /// The process goes on when this ends.
    void letGo() { setProcessState(NotRunning); }

    QTemporaryFile file; ///< for a script that has none; only the user can read it
    Output output;
    Output errors;
};

bool hasWindow(qint64 processId)
{
    QFile file(QString("/proc/%1/maps").arg(processId));
    const QByteArray used = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    return used.contains("/libxcb.so") || used.contains("/libwayland-client.so");
}

/// Those with windows and what belongs to them: their helpers, and the program that has started them, unless
/// that is a shell, which could go on to other commands, or has been one, or calls such programs one after
/// the other, as a macro does with xdotool. One that hangs may have a window.
std::set<qint64> processesWithWindows(const std::map<qint64, LinuxProcess> &processes)
{
    std::map<qint64, std::future<bool>> answers;
    for (const auto &[processId, process] : processes)
        answers[processId] = readApart([processId = processId] { return hasWindow(processId); });
    std::set<qint64> found;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    for (auto &[processId, answer] : answers)
        if (answer.wait_until(end) != std::future_status::ready || answer.get())
            found.insert(processId);

    const qint64 latestStart = nowInTicks() - ::sysconf(_SC_CLK_TCK);
    for (bool hasGrown = true; std::exchange(hasGrown, false);)
        for (const auto &[processId, process] : processes) {
            const auto parent = processes.find(process.parentProcessId);
            if (parent == processes.end())
                continue;
            const bool wasShell = process.ignoresKeys && !parent->second.ignoresKeys;
            if (found.contains(parent->first))
                hasGrown |= found.insert(processId).second;
            else if (found.contains(processId) && process.startTick < latestStart &&
                     !parent->second.executable.endsWith("sh") && !wasShell)
                hasGrown |= found.insert(parent->first).second;
        }
    return found;
}

/// Ends what has no window, as Ctrl+C does: the command that a shell waits for hears it, what it has started
/// with "&" does not. When that command ends well all the same, a shell like bash goes on to the next one, so
/// it isn't asked twice, nor where the command is left: there it also can't clear away what is still in use.
/// Answers what is left to the user.
std::set<qint64> endCommands(const std::set<qint64> &groups, std::set<qint64> &ended)
{
    const std::map<qint64, LinuxProcess> processes = processesInGroups(groups);
    const std::set<qint64> left = processesWithWindows(processes);
    std::set<qint64> waited;
    for (const qint64 processId : left)
        for (auto each = processes.find(processId);
             each != processes.end() && waited.insert(each->second.parentProcessId).second;)
            each = processes.find(each->second.parentProcessId);
    for (const auto &[processId, process] : processes) {
        if (left.contains(processId))
            continue;
        const bool isNew = ended.insert(processId).second;
        const bool isWaiting = waited.contains(processId);
        const bool goesOn =
            (!isNew || isWaiting) && process.executable.endsWith("sh") && !process.ignoresInterrupt;
        const QString input = QString("/proc/%1/fd/0").arg(processId);
        if (isNew && !left.empty() && QFile::symLinkTarget(input).contains("/pipe:["))
            leaveToOthers(input);
        if (isNew || goesOn)
            ::kill(pid_t(processId), !goesOn ? SIGINT : isWaiting ? SIGKILL : SIGTERM);
    }
    return left;
}

} // namespace

void LinuxScripts::endAll()
{
    std::vector<Run *> runs;
    std::set<qint64> groups;
    for (QObject *each : runs_.children()) {
        auto *run = static_cast<Run *>(each);
        run->disconnect();
        if (run->processId() > 0) {
            runs.push_back(run);
            groups.insert(run->processId());
        }
    }
    if (groups.empty())
        return;

    std::set<qint64> ended;
    const std::set<qint64> left = endCommands(groups, ended);
    for (Run *run : runs)
        if (!left.contains(run->processId()))
            run->kill();
    endCommands(groups, ended); // which a shell had started meanwhile
    for (Run *run : runs)
        if (left.contains(run->processId()) ||
            (run->state() != QProcess::NotRunning && !run->waitForFinished(longestEnd)))
            run->letGo();
    qDeleteAll(runs);
}

void LinuxScripts::run(const Script &script, std::function<void(const Outcome &)> finished)
{
    auto *run = new Run(&runs_);
    const auto end = [this, run, finished](const Outcome &outcome) {
        loop_.callLater([run, finished, outcome] {
            delete run;
            finished(outcome);
        });
    };
    const auto fail = [end](const QString &message) { end({.errorNumber = -1, .errorMessage = message}); };

    QStringList command = interpreterOf(script.source);
    if (command.isEmpty())
        return fail(std::strerror(ENOEXEC));
    if (runs_.children().size() > mostRuns)
        return fail(std::strerror(EAGAIN));
    if (script.path.isEmpty()) {
        if (!run->file.open() || run->file.write(script.source.toUtf8()) < 0 || !run->file.flush())
            return fail(run->file.errorString());
        command << run->file.fileName();
    } else {
        command << QFileInfo(script.path).absoluteFilePath();
    }

    QObject::connect(run, &QProcess::errorOccurred, [run, fail](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            fail(run->errorString());
    });
    QObject::connect(run, &QProcess::finished, [run, end, fail](int code, QProcess::ExitStatus status) {
        if (status == QProcess::CrashExit)
            return fail(run->errorString());
        end({code, run->output.text().section('\n', -1).trimmed(), run->errors.text()});
    });
    command = withoutWaiting(command);
    run->start(command.first(), command.sliced(1));
    run->output.wasPassedOn();
    run->errors.wasPassedOn();
}

} // namespace Platform

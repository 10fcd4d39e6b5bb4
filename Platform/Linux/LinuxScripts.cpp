#include "Platform/Linux/LinuxScripts.h"

#include "Platform/ChildProcess.h"
#include "Platform/Folders.h"
#include "Platform/Linux/LinuxProcesses.h"
#include "Platform/Log.h"
#include "Platform/ReadInTime.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QProcess>
#include <QSocketNotifier>
#include <QTemporaryFile>

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstring>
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
/// A script may ignore that it is to end. One that waits for a network share that hangs can't even be killed.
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
        // Also without our terminal: a group beside ours that asks there for a password never goes on.
        setChildProcessModifier([] { ::setsid(); });
    }

    /// The process goes on when this ends.
    void letGo() { setProcessState(NotRunning); }

    QTemporaryFile file; ///< for a script that has none; only the user can read it
    Output output;
    Output errors;
};

bool hasWindow(const QString &path)
{
    QFile file(path + "/maps");
    const QByteArray used = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    return used.contains("/libxcb.so") || used.contains("/libwayland-client.so");
}

/// Those in which a program has had a window for a second. Macros call others, such as xdotool, which end at
/// once.
std::set<qint64> groupsWithWindows(const std::set<qint64> &groups)
{
    const qint64 latestStart = nowInTicks() - ::sysconf(_SC_CLK_TCK);
    std::set<qint64> found;
    for (const QFileInfo &folder : QDir("/proc").entryInfoList(QDir::Dirs)) {
        LinuxProcess process;
        if (readStatus(folder.filePath(), process) && groups.contains(process.group) &&
            process.startTick < latestStart && hasWindow(folder.filePath()))
            found.insert(process.group);
    }
    return found;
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

    // A process that hangs may have a window.
    const std::set<qint64> left = readInTime([groups] { return groupsWithWindows(groups); }, groups);
    for (const int signal : {SIGTERM, SIGKILL}) {
        for (const Run *run : runs)
            if (const auto script = pid_t(run->processId()))
                ::kill(left.contains(script) ? script : -script, signal);
        const QDeadlineTimer end(longestEnd);
        for (Run *run : runs)
            run->waitForFinished(int(end.remainingTime()));
    }
    for (Run *run : runs)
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

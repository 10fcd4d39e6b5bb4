#include "Platform/Linux/LinuxScripts.h"

#include "Platform/ChildProcess.h"
#include "Platform/Folders.h"

#include <QFileInfo>
#include <QProcess>
#include <QTemporaryFile>

#include <cerrno>
#include <cstring>

namespace Platform
{

namespace
{

/// A repeating block in front of a script that never ends must not fill the machine with processes.
constexpr qsizetype mostRuns = 64;
/// Of what a script prints only the end matters.
constexpr qsizetype mostBytes = 16 * 1024;

struct Run : QProcess {
    explicit Run(QObject *parent) : QProcess(parent)
    {
        setStandardInputFile(nullDevice());
        if (QFileInfo(Folders::home()).isDir())
            setWorkingDirectory(Folders::home());
        connect(this, &QProcess::readyReadStandardOutput,
                [this] { output = (output + readAllStandardOutput()).right(mostBytes); });
        connect(this, &QProcess::readyReadStandardError,
                [this] { errors = (errors + readAllStandardError()).right(mostBytes); });
    }
    ~Run() override
    {
        disconnect();
        kill();
        waitForFinished();
    }

    QTemporaryFile file; ///< for a script that has none; only the user can read it
    QByteArray output;
    QByteArray errors;
};

} // namespace

bool LinuxScripts::isInstalled(const QString &program) const
{
    return program.startsWith('/') && isExecutableFile(program);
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
        end({code, QString::fromUtf8(run->output).trimmed().section('\n', -1).trimmed(),
             QString::fromUtf8(run->errors).trimmed()});
    });
    run->start(command.first(), command.sliced(1));
}

} // namespace Platform

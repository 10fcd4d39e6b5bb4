#include "Platform/Linux/LinuxDriver.h"

#include "Platform/Bundle.h"
#include "Platform/Linux/LinuxDesktop.h"
#include "Platform/Linux/LinuxHID.h"
#include "Platform/Linux/UhidDevice.h"

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

#include <unistd.h>

namespace Platform
{
namespace
{

QString toolPath() { return QCoreApplication::applicationDirPath() + "/GantrixDriverTool"; }
QString pkexecPath() { return QStandardPaths::findExecutable("pkexec"); }

QString sudoCommand()
{
    QString path = toolPath();
    if (path.contains(QRegularExpression("[^\\w/.+-]")))
        path = '\'' + path.replace('\'', "'\\''") + '\'';
    return "sudo " + path;
}

bool isLoaded(const QString &module) { return QFile::exists("/sys/class/misc/" + module); }

bool canBeLoaded(const QString &module)
{
    QFile list("/lib/modules/" + QSysInfo::kernelVersion() + "/modules.dep");
    return list.open(QIODevice::ReadOnly) && list.readAll().contains(('/' + module + ".ko").toUtf8());
}

/// The node of the module that can't be opened has the module's name.
void addFailure(Driver::State &state, const QString &failure, const QString &module)
{
    const bool isThere = isLoaded(module) || canBeLoaded(module);
    const QString reason = isLoaded(module) ? Bundle::localized("You may not use /dev/%1.")
                           : isThere        ? Bundle::localized("The kernel's module %1 is not loaded.")
                                            : Bundle::localized("The kernel has no module %1.");
    state.failures << failure + ' ' + reason.arg(module);
    // While a request would mend anything it is worth making.
    if (state.status != Driver::NotLoaded)
        state.status = isThere ? Driver::NotLoaded : Driver::Missing;
}

/// The two codes are those of `pkexec`, whose messages are never translated.
Driver::Answer answerOf(int exitCode, const QString &message)
{
    using enum Driver::Answer;
    if (exitCode == 127)
        return message.contains("Not authorized") ? Refused : NobodyToAsk;
    return exitCode == 126 ? Cancelled : exitCode == 0 ? Submitted : Failed;
}

} // namespace

LinuxDriver::LinuxDriver(LinuxDesktop &desktop, const LinuxHIDSystem &hid) : desktop_(desktop), hid_(hid) {}

LinuxDriver::~LinuxDriver() { endRequest(); }

Driver::State LinuxDriver::state(bool needsVirtualDevices)
{
    State state;
    for (const QString &pad : hid_.refusedPads()) {
        state.status = NotLoaded;
        state.failures << Bundle::localized("You may not use %1.").arg(pad);
    }
    if (!desktop_.ensureDevice())
        addFailure(state, Bundle::localized("Keys, clicks and moves can't be sent."), "uinput");
    if (needsVirtualDevices && ::access(UhidDevice::node, R_OK | W_OK) != 0)
        addFailure(state, Bundle::localized("Virtual devices can't be made."), "uhid");
    return state;
}

bool LinuxDriver::canRequest() const { return !pkexecPath().isEmpty(); }

QString LinuxDriver::command() const { return sudoCommand(); }

void LinuxDriver::request(Handler handler)
{
    endRequest();
    request_ = std::make_unique<QProcess>();
    QProcess *process = request_.get();
    process->setProcessChannelMode(QProcess::MergedChannels);
    process->setStandardInputFile(QProcess::nullDevice());
    QObject::connect(process, &QProcess::finished, process, [=](int code, QProcess::ExitStatus status) {
        const QString message = QString::fromLocal8Bit(process->readAll()).trimmed();
        handler(status == QProcess::NormalExit ? answerOf(code, message) : Answer::Failed, message);
    });
    const auto tellIfNotStarted = [=](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            handler(Answer::NobodyToAsk, process->errorString());
    };
    QObject::connect(process, &QProcess::errorOccurred, process, tellIfNotStarted, Qt::QueuedConnection);
    // Its own agent would ask in a terminal that the user may not even see.
    process->start(pkexecPath(), {"--disable-internal-agent", toolPath()});
}

void LinuxDriver::endRequest()
{
    if (!request_)
        return;
    request_->disconnect();
    request_->kill();
    request_->waitForFinished();
    request_.reset();
}

QString adviceOnDriver() { return Bundle::localized("This command sets it up: %1").arg(sudoCommand()); }

} // namespace Platform

#include "Editor/Application/HelperController.h"

#include "Applications/ProcessMonitor.h"
#include "Engine/GantrixHelper.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"

#include <QProcess>

using namespace Platform;

const NotificationName HelperControllerHelperDidLaunchNotification{
    "HelperControllerHelperDidLaunchNotification"};
const NotificationName HelperControllerHelperDidTerminateNotification{
    "HelperControllerHelperDidTerminateNotification"};

namespace
{

bool isHelper(const Application &application)
{
    return application && application->bundleIdentifier == helperIdentifier;
}

} // namespace

HelperController::HelperController(const QString &program) : program_(program), running_(isHelperRunning())
{
    observations_.observe(ProcessMonitorApplicationLaunchedNotification, [this](const Notification &launch) {
        if (isHelper(launch.info[ProcessMonitorApplicationKey].value<Application>())) {
            running_ = true;
            post(HelperControllerHelperDidLaunchNotification, this);
        }
    });
    observations_.observe(ProcessMonitorApplicationTerminatedNotification, [this](const Notification &) {
        if (running_ && !isHelperRunning()) {
            running_ = false;
            post(HelperControllerHelperDidTerminateNotification, this);
        }
    });
}

bool HelperController::isHelperRunning()
{
    return std::ranges::any_of(Machine::current().applications().all(), isHelper);
}

qint64 HelperController::startHelper() const
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(ignoreHelperDisabled, "YES");
    QProcess process;
    process.setProgram(program_);
    process.setArguments({untilLogout});
    process.setProcessEnvironment(environment);
    process.setStandardInputFile(QProcess::nullDevice());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    qint64 processId = 0;
    if (!process.startDetached(&processId))
        logFailed("startDetached", program_);
    return processId;
}

void HelperController::stopHelper() { GantrixHelperService::quit(); }

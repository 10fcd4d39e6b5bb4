#include "Platform/LinuxApplications.h"

#include "Platform/LinuxProcesses.h"
#include "Platform/Machine.h"

#include <QFileInfo>
#include <QSocketNotifier>
#include <QStandardPaths>

#include <algorithm>

#include <sys/syscall.h>
#include <unistd.h>

namespace Platform
{

namespace
{

constexpr double secondsBetweenLooks = 2;

/// Tells the end of a process, and closes its file when it goes.
class ProcessEnd : public QSocketNotifier
{
public:
    explicit ProcessEnd(int file) : QSocketNotifier(file, Read), file_(file) {}
    ~ProcessEnd() override
    {
        setEnabled(false);
        ::close(file_);
    }

private:
    int file_;
};

} // namespace

LinuxApplications::LinuxApplications()
    : entries_(QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation)),
      windows_([this] { readWindows(); })
{
    readProcesses();
}

LinuxApplications::~LinuxApplications() = default;

std::shared_ptr<void> LinuxApplications::lookForHidden()
{
    if (const auto interest = interest_.lock())
        return interest;
    const auto interest = std::make_shared<int>();
    interest_ = interest;
    readProcesses();
    nextLook_.start(
        now() + secondsBetweenLooks, secondsBetweenLooks,
        [this] {
            if (interest_.expired())
                nextLook_.invalidate();
            else
                readProcesses();
        },
        WhileModal::Fire);
    return interest;
}

/// Windows change often, and reading all processes takes a while: only a program's first window is worth it.
void LinuxApplications::readWindows()
{
    const auto isKnown = [this](const X11Windows::Window &window) {
        const auto run = runs_.find(window.processId);
        return run != runs_.end() && run->second.application->activationPolicy == ActivationPolicy::Regular;
    };
    if (std::ranges::all_of(windows_.all(), isKnown))
        readFront();
    else
        readProcesses();
}

void LinuxApplications::readProcesses()
{
    std::vector<LinuxProcess> processes = Platform::readProcesses();
    for (const auto &[processId, windowClass] : windows_.all()) {
        const auto process = std::ranges::lower_bound(processes, processId, {}, &LinuxProcess::processId);
        if (process == processes.end() || process->processId != processId || process->hasWindows)
            continue;
        process->hasWindows = true;
        process->windowClass = windowClass;
    }
    for (LinuxProcess &process : processes) {
        if (const Run *run = knownRun(process))
            process.hasWindows |= run->application->activationPolicy == ActivationPolicy::Regular;
    }

    Applications applications;
    for (const LinuxProcess &process : applicationsAmong(std::move(processes)))
        applications.push_back(applicationOf(process));
    std::erase_if(runs_, [&](const auto &run) {
        return std::ranges::count(applications, run.second.application) == 0;
    });
    if (applications != all())
        setAll(std::move(applications));
    readFront();
}

void LinuxApplications::readFront()
{
    if (const Application active = withProcessId(windows_.activeProcess()); active != front())
        setFront(active);
}

/// A process can go on as another program, and its number is used again when it has ended.
LinuxApplications::Run *LinuxApplications::knownRun(const LinuxProcess &process)
{
    const auto run = runs_.find(process.processId);
    const bool isKnown = run != runs_.end() && run->second.startTime == process.startTime &&
                         run->second.application->executable == process.executable;
    return isKnown ? &run->second : nullptr;
}

Application LinuxApplications::applicationOf(const LinuxProcess &process)
{
    const auto policy = process.hasWindows ? ActivationPolicy::Regular : ActivationPolicy::Prohibited;
    Run *run = knownRun(process);
    if (run && run->application->activationPolicy == policy)
        return run->application;
    if (!run) {
        const auto application = std::make_shared<RunningApplication>();
        run = &(runs_[process.processId] = Run{process.startTime, application, nullptr});
    }
    RunningApplication &application = *run->application;
    application.processId = process.processId;
    application.parentProcessId = process.parentProcessId;
    application.executable = process.executable;
    application.name = QFileInfo(process.executable).fileName();
    application.activationPolicy = policy;
    if (const DesktopEntry *entry = entries_.entryFor(process.executable, process.windowClass)) {
        application.name = entry->localizedName;
        application.bundle = entry->path;
        application.bundleIdentifier = entry->identifier;
        application.bundleName = entry->name;
    }
    if (process.hasWindows)
        watchEnd(*run);
    return run->application;
}

void LinuxApplications::watchEnd(Run &run)
{
    const int file = int(::syscall(SYS_pidfd_open, run.application->processId, 0));
    if (file < 0)
        return;
    run.end = std::make_unique<ProcessEnd>(file);
    QObject::connect(run.end.get(), &QSocketNotifier::activated, [this, end = run.end.get()] {
        end->setEnabled(false);
        Machine::current().mainLoop().callLater([this] { readProcesses(); });
    });
}

} // namespace Platform

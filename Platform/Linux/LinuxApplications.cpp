#include "Platform/Linux/LinuxApplications.h"

#include "Platform/Machine.h"
#include "Platform/OwnPrograms.h"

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
    announcements_.addPath(OwnPrograms::folder());
    QObject::connect(&announcements_, &QFileSystemWatcher::directoryChanged, [this] { readProcesses(); });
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
        return shown_.contains(window.processId);
    };
    if (std::ranges::all_of(windows_.all(), isKnown))
        readFront();
    else
        readProcesses();
}

void LinuxApplications::readProcesses()
{
    for (const auto &[processId, windowClass] : windows_.all()) {
        if (!shown_.contains(processId))
            shown_[processId] = {windowClass, watchEnd(processId), nullptr};
    }
    std::vector<LinuxProcess> processes = Platform::readProcesses();
    std::erase_if(shown_, [&](const auto &shown) {
        return !std::ranges::binary_search(processes, shown.first, {}, &LinuxProcess::processId);
    });
    for (LinuxProcess &process : processes) {
        const auto shown = shown_.find(process.processId);
        process.hasWindows = shown != shown_.end();
        process.windowClass = process.hasWindows ? shown->second.windowClass : QString();
    }

    std::map<LinuxProgram, Application> programs;
    Applications applications;
    takeOwnPrograms(processes, applications);
    for (const auto &[program, process] : applicationsAmong(processes)) {
        const auto known = programs_.find(program);
        applications.push_back(known == programs_.end() ? makeApplication(process) : known->second);
        programs.emplace(program, applications.back());
    }
    programs_ = std::move(programs);
    for (const LinuxProcess &process : processes) {
        if (process.hasWindows)
            shown_[process.processId].application = programs_[programOf(process)];
    }
    if (applications != all())
        setAll(std::move(applications));
    readFront();
}

/// They are applications of their own, whatever else has their name, and the same with and without windows.
void LinuxApplications::takeOwnPrograms(std::vector<LinuxProcess> &processes, Applications &applications)
{
    const std::map<qint64, QString> identifiers = OwnPrograms::others();
    std::erase_if(own_, [&](const auto &own) { return !identifiers.contains(own.first); });
    for (const auto &[processId, identifier] : identifiers) {
        const auto process = std::ranges::find(processes, processId, &LinuxProcess::processId);
        if (process == processes.end())
            continue;
        Shown &own = own_[processId];
        if (!own.application) {
            RunningApplication application = *makeApplication(*process);
            application.bundleIdentifier = identifier;
            own = {{}, watchEnd(processId), std::make_shared<const RunningApplication>(application)};
        }
        applications.push_back(own.application);
        if (process->hasWindows)
            shown_[processId].application = own.application;
        processes.erase(process);
    }
}

void LinuxApplications::readFront()
{
    const auto active = shown_.find(windows_.activeProcess());
    const Application application = active == shown_.end() ? nullptr : active->second.application;
    if (application != front())
        setFront(application);
}

Application LinuxApplications::makeApplication(const LinuxProcess &process)
{
    RunningApplication application{.processId = process.processId,
                                   .parentProcessId = process.parentProcessId,
                                   .executable = process.executable,
                                   .name = QFileInfo(process.executable).fileName(),
                                   .activationPolicy = process.hasWindows ? ActivationPolicy::Regular
                                                                          : ActivationPolicy::Prohibited};
    if (const DesktopEntry *entry = entries_.entryFor(process.executable, process.windowClass)) {
        application.name = entry->localizedName;
        application.bundle = entry->path;
        application.bundleIdentifier = entry->identifier;
        application.bundleName = entry->name;
    }
    return std::make_shared<const RunningApplication>(std::move(application));
}

std::unique_ptr<QSocketNotifier> LinuxApplications::watchEnd(qint64 processId)
{
    const int file = int(::syscall(SYS_pidfd_open, processId, 0));
    if (file < 0)
        return nullptr;
    auto end = std::make_unique<ProcessEnd>(file);
    QObject::connect(end.get(), &QSocketNotifier::activated, [this, notifier = end.get()] {
        notifier->setEnabled(false);
        Machine::current().mainLoop().callLater([this] { readProcesses(); });
    });
    return end;
}

} // namespace Platform

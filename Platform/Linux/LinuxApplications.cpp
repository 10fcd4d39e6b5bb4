#include "Platform/Linux/LinuxApplications.h"

#include "Platform/DesktopEntries.h"
#include "Platform/Linux/LinuxProcesses.h"
#include "Platform/Linux/X11Windows.h"
#include "Platform/OwnPrograms.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QSocketNotifier>
#include <QStandardPaths>
#include <QTimer>

#include <algorithm>

#include <sys/syscall.h>
#include <unistd.h>

namespace Platform
{

namespace
{

constexpr std::chrono::seconds timeBetweenLooks{2};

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

class LinuxApplications::Watcher
{
public:
    using Changed = std::function<void(const Applications &, const Application &inFront)>;
    explicit Watcher(Changed changed);

    void lookWhileAlive(const std::weak_ptr<void> &interest);

private:
    /// A process that has shown a window.
    struct Shown {
        QString windowClass;
        std::unique_ptr<QSocketNotifier> end;
        Application application;
    };

    void readWindows();
    void readProcesses();
    void takeOwnPrograms(std::vector<LinuxProcess> &processes, Applications &applications);
    void tell(const Applications &applications);
    Application makeApplication(const LinuxProcess &process);
    std::unique_ptr<QSocketNotifier> watchEnd(qint64 processId);

    Changed changed_;
    Applications all_;
    Application front_;
    LinuxProcesses processes_;
    DesktopEntries entries_{QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation)};
    std::map<LinuxProgram, Application> programs_;
    std::map<qint64, Shown> shown_; ///< by the number of the process
    std::map<qint64, Shown> own_;   ///< the other programs of our product, whose end is watched in any case
    QFileSystemWatcher announcements_;
    X11Windows windows_{[this] { readWindows(); }};
    std::weak_ptr<void> interest_;
    QTimer nextLook_;
};

LinuxApplications::LinuxApplications()
{
    thread_.setObjectName("Applications");
    onThread_.moveToThread(&thread_);
    thread_.start();
    const auto changed = [this](const Applications &applications, const Application &inFront) {
        QMetaObject::invokeMethod(
            &onMainThread_, [=, this] { take(applications, inFront); }, Qt::QueuedConnection);
    };
    QMetaObject::invokeMethod(
        &onThread_, [&] { watcher_ = std::make_unique<Watcher>(changed); }, Qt::BlockingQueuedConnection);
    QCoreApplication::sendPostedEvents(&onMainThread_);
}

LinuxApplications::~LinuxApplications()
{
    QMetaObject::invokeMethod(
        &onThread_, [this] { watcher_.reset(); }, Qt::BlockingQueuedConnection);
    thread_.quit();
    thread_.wait();
}

std::shared_ptr<void> LinuxApplications::lookForHidden()
{
    if (const auto interest = interest_.lock())
        return interest;
    const auto interest = std::make_shared<int>();
    interest_ = interest;
    QMetaObject::invokeMethod(&onThread_, [this, weak = interest_] { watcher_->lookWhileAlive(weak); });
    return interest;
}

void LinuxApplications::take(const Applications &applications, const Application &inFront)
{
    if (applications != all())
        setAll(applications);
    if (inFront != front())
        setFront(inFront);
}

LinuxApplications::Watcher::Watcher(Changed changed) : changed_(std::move(changed))
{
    announcements_.addPath(OwnPrograms::folder());
    QObject::connect(&announcements_, &QFileSystemWatcher::directoryChanged, [this] { readProcesses(); });
    QObject::connect(&nextLook_, &QTimer::timeout, [this] {
        if (interest_.expired())
            nextLook_.stop();
        else
            readProcesses();
    });
    readProcesses();
}

void LinuxApplications::Watcher::lookWhileAlive(const std::weak_ptr<void> &interest)
{
    interest_ = interest;
    nextLook_.start(timeBetweenLooks);
    readProcesses();
}

/// Windows change often, and reading all processes takes a while: only a program's first window is worth it.
void LinuxApplications::Watcher::readWindows()
{
    const auto isKnown = [this](const X11Windows::Window &window) {
        return shown_.contains(window.processId);
    };
    if (std::ranges::all_of(windows_.all(), isKnown))
        tell(all_);
    else
        readProcesses();
}

void LinuxApplications::Watcher::readProcesses()
{
    for (const auto &[processId, windowClass] : windows_.all()) {
        if (shown_.contains(processId))
            continue;
        shown_[processId] = {windowClass, watchEnd(processId), nullptr};
        processes_.forget(processId); // a script may have handed it over to another
    }
    std::vector<LinuxProcess> processes = processes_.read();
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
    tell(applications);
}

/// They are applications of their own, whatever else has their name, and the same with and without windows.
void LinuxApplications::Watcher::takeOwnPrograms(std::vector<LinuxProcess> &processes,
                                                 Applications &applications)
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

void LinuxApplications::Watcher::tell(const Applications &applications)
{
    const auto active = shown_.find(windows_.activeProcess());
    const Application inFront = active == shown_.end() ? nullptr : active->second.application;
    if (applications == all_ && inFront == front_)
        return;
    all_ = applications;
    front_ = inFront;
    changed_(all_, front_);
}

Application LinuxApplications::Watcher::makeApplication(const LinuxProcess &process)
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

std::unique_ptr<QSocketNotifier> LinuxApplications::Watcher::watchEnd(qint64 processId)
{
    const int file = int(::syscall(SYS_pidfd_open, processId, 0));
    if (file < 0)
        return nullptr;
    auto end = std::make_unique<ProcessEnd>(file);
    QObject::connect(end.get(), &QSocketNotifier::activated, [this, notifier = end.get()] {
        notifier->setEnabled(false);
        QMetaObject::invokeMethod(
            &nextLook_, [this] { readProcesses(); }, Qt::QueuedConnection);
    });
    return end;
}

} // namespace Platform

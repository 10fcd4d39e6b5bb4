#pragma once

#include "Platform/Applications.h"
#include "Platform/DesktopEntries.h"
#include "Platform/Timer.h"
#include "Platform/X11Windows.h"

#include <unordered_map>

class QSocketNotifier;

namespace Platform
{

struct LinuxProcess;

/// The user's processes. The X server tells when windows come, go or take the keyboard; a program that has
/// shown a window remains one that users see until it ends. Without an X server no program is in front.
class LinuxApplications : public RunningApplications
{
public:
    LinuxApplications();
    ~LinuxApplications() override;

    std::shared_ptr<void> lookForHidden() override;

private:
    struct Run {
        qint64 startTime;
        std::shared_ptr<RunningApplication> application;
        std::unique_ptr<QSocketNotifier> end; ///< of programs with windows
    };

    void readWindows();
    void readProcesses();
    void readFront();
    Run *knownRun(const LinuxProcess &process);
    Application applicationOf(const LinuxProcess &process);
    void watchEnd(Run &run);

    DesktopEntries entries_;
    std::unordered_map<qint64, Run> runs_; ///< by the number of the process
    X11Windows windows_;
    std::weak_ptr<void> interest_;
    Timer nextLook_;
};

} // namespace Platform

#pragma once

#include "Platform/Applications.h"
#include "Platform/DesktopEntries.h"
#include "Platform/Linux/LinuxProcesses.h"
#include "Platform/Linux/X11Windows.h"
#include "Platform/Timer.h"

#include <QFileSystemWatcher>

class QSocketNotifier;

namespace Platform
{

/// The user's programs. The X server tells when windows come, go or take the keyboard; a program that has
/// shown a window remains one that users see until it ends. Without an X server no program is in front.
class LinuxApplications : public RunningApplications
{
public:
    LinuxApplications();
    ~LinuxApplications() override;

    std::shared_ptr<void> lookForHidden() override;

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
    void readFront();
    Application makeApplication(const LinuxProcess &process);
    std::unique_ptr<QSocketNotifier> watchEnd(qint64 processId);

    DesktopEntries entries_;
    std::map<LinuxProgram, Application> programs_;
    std::map<qint64, Shown> shown_; ///< by the number of the process
    std::map<qint64, Shown> own_;   ///< the other programs of our product, whose end is watched in any case
    QFileSystemWatcher announcements_;
    X11Windows windows_;
    std::weak_ptr<void> interest_;
    Timer nextLook_;
};

} // namespace Platform

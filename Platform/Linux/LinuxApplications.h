#pragma once

#include "Platform/Applications.h"

#include <QThread>

namespace Platform
{

/// The user's programs. The X server tells when windows come, go or take the keyboard; a program that has
/// shown a window remains one that users see until it ends. Without an X server no program is in front.
///
/// Asking the server and reading processes and desktop files takes milliseconds, which no key may wait: a
/// thread of its own does it, and the main thread hears only of changes.
class LinuxApplications : public RunningApplications
{
public:
    /// Returns when the programs that run now are known.
    LinuxApplications();
    ~LinuxApplications() override;

    std::shared_ptr<void> lookForHidden() override;

private:
    class Watcher;
    void take(const Applications &applications, const Application &inFront);

    QThread thread_;
    QObject onThread_; ///< what is sent to it runs there
    QObject onMainThread_;
    std::unique_ptr<Watcher> watcher_; ///< belongs to the thread
    std::weak_ptr<void> interest_;
};

} // namespace Platform

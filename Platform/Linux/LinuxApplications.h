#pragma once

#include "Platform/Applications.h"
#include "Platform/OwnPrograms.h"

#include <QObject>

#include <array>

namespace Platform
{

/// The user's programs. The desktop tells when windows come, go or take the keyboard; a program that has
/// shown a window remains one that users see until it ends.
///
/// Asking the desktop and reading processes and desktop files takes milliseconds, which no key may wait, and
/// on a network share that hangs for ever: a thread of its own does it, from the first question on, and the
/// main thread hears only of changes. The other programs of our product are known at once.
class LinuxApplications : public RunningApplications
{
public:
    LinuxApplications();
    ~LinuxApplications() override;

    std::shared_ptr<void> follow(Programs programs) override;

private:
    class Watcher;
    struct Thread;

    void startThread();
    void takeOwnPrograms();
    void take(const Applications &applications, const Application &inFront);
    void tell();

    OwnPrograms::Watch ownPrograms_{[this] { takeOwnPrograms(); }};
    Applications own_;
    Applications others_;
    QObject onMainThread_;
    Thread *thread_ = nullptr;
    std::array<std::weak_ptr<void>, 2> interests_; ///< in each kind of `Programs`
    int questions_ = 0;                            ///< that the thread has yet to answer
};

} // namespace Platform

#pragma once

#include <QSocketNotifier>
#include <QString>

#include <functional>
#include <map>
#include <memory>

/// How the programs of one product find each other among the user's processes, before they have a window and
/// whether or not the desktop has a file for them. Each holds a lock on a file named after it, which the
/// system takes back however the process ends.
namespace Platform::OwnPrograms
{

/// This process is the application with that identifier from now on. Answers false when another one is.
bool announce(const QString &identifier);
/// Takes that back. Without it the others hear of the end only when all threads have ended, which a device
/// that hangs can prevent for ever.
void withdraw();
/// The identifiers that other processes have announced, by process. From any thread.
std::map<qint64, QString> others();

/// Calls the function in the thread's event loop whenever another program may have come or gone.
class Watch
{
public:
    explicit Watch(std::function<void()> changed);
    ~Watch();
    Watch(const Watch &) = delete;
    Watch &operator=(const Watch &) = delete;

private:
    const int events_;
    std::unique_ptr<QSocketNotifier> notifier_;
};

} // namespace Platform::OwnPrograms

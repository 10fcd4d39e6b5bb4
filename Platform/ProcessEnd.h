#pragma once

#include <QSocketNotifier>

#include <functional>
#include <memory>

namespace Platform
{

/// Has the receiver's thread told when the process ends, also one that is nobody's child. Null when it has.
std::unique_ptr<QSocketNotifier> watchProcessEnd(qint64 processId, QObject *receiver,
                                                 const std::function<void()> &ended);

/// Ends our process, once all that is its own has ended and is written. `exit` would destroy what threads
/// that nobody waits for still use.
[[noreturn]] void endProcess(int result);

/// When the X server ends, Qt's connection to it, or that of its desktop's theme, calls `exit`. This is then
/// done first, while all that it uses is still there.
void beforeXServerEndsProcess(void (*work)());

} // namespace Platform

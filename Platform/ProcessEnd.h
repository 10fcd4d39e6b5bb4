#pragma once

#include <QSocketNotifier>

#include <functional>
#include <memory>

namespace Platform
{

/// Has the receiver's thread told when the process ends, also one that is nobody's child. Null when it has.
std::unique_ptr<QSocketNotifier> watchProcessEnd(qint64 processId, QObject *receiver,
                                                 const std::function<void()> &ended);

} // namespace Platform

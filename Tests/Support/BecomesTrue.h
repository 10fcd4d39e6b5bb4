#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>

#include <functional>

/// Lets the main loop run until the condition holds, or the time is over.
inline bool becomesTrue(const std::function<bool()> &condition, int milliseconds = 20'000)
{
    for (const QDeadlineTimer deadline(milliseconds); !condition() && !deadline.hasExpired();)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 100);
    return condition();
}

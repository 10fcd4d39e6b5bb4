#include "Kit/Deferred.h"

#include "Platform/Machine.h"

void OnceAfterTurn::request()
{
    if (std::exchange(isDue_, true))
        return;
    const auto run = [this] {
        if (std::exchange(isDue_, false))
            work_();
    };
    QMetaObject::invokeMethod(this, run, Qt::QueuedConnection);
}

void OnceAFrame::request()
{
    constexpr double secondsOfFrame = 1.0 / 60;
    if (!std::exchange(isDue_, true))
        timer_.startOnce(
            Platform::now() + secondsOfFrame,
            [this] {
                isDue_ = false;
                work_();
            },
            Platform::WhileModal::Fire);
}

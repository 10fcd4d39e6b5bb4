#include "Platform/Linux/SentPresses.h"

#include "Platform/Desktop.h"

#include <chrono>

namespace Platform
{

static qint64 steadyMilliseconds()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

void SentPresses::add(quint16 linuxCode, bool isDown)
{
    const std::lock_guard lock(mutex_);
    if (isDown) {
        presses_[next_++ % presses_.size()] = {linuxCode, false, steadyMilliseconds()};
        return;
    }
    for (size_t back = 1; back <= presses_.size(); ++back)
        if (Press &press = presses_[(next_ + presses_.size() - back) % presses_.size()];
            press.code == linuxCode) {
            press.up = steadyMilliseconds();
            return;
        }
}

bool SentPresses::contains(quint16 linuxCode, quint32 time) const
{
    const std::lock_guard lock(mutex_);
    return find(linuxCode, time);
}

void SentPresses::remove(quint16 linuxCode, quint32 time)
{
    const std::lock_guard lock(mutex_);
    if (const Press *press = find(linuxCode, time))
        presses_[size_t(press - presses_.data())].isRemoved = true;
}

/// The oldest. Window systems stamp their events by the steady clock too, so it doesn't matter how late ours
/// is read.
const SentPresses::Press *SentPresses::find(quint16 linuxCode, quint32 time) const
{
    // To the window system. A request for a menu has no stamp, and may wait for a busy window.
    const qint64 longestWay = time || linuxCode == Desktop::anyKey ? 500 : 5000;
    constexpr qint64 coarseClock = 20;      // which some of them read
    constexpr quint32 oldestEvent = 60'000; // beyond that, the stamp is of another clock
    const qint64 present = steadyMilliseconds();
    const quint32 age = quint32(present) - time;
    const qint64 moment = present - (time && age < oldestEvent ? age : 0);
    for (size_t i = 0; i < presses_.size(); ++i) {
        const Press &press = presses_[(next_ + i) % presses_.size()];
        if (!press.isRemoved && (press.code == linuxCode || linuxCode == Desktop::anyKey) &&
            press.down <= moment + coarseClock && moment - longestWay < press.up)
            return &press;
    }
    return nullptr;
}

} // namespace Platform

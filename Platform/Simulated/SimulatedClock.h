#pragma once

#include "Platform/Clock.h"
#include "Platform/Threads.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>

namespace Platform
{

/// A clock that moves only when told to. It counts microseconds from the machine's start.
class SimulatedClock : public Clock
{
public:
    explicit SimulatedClock(Moment start) : wallClockAtStart_(start) {}

    Moment now() const override { return wallClockAtStart_ + double(elapsed_) / microseconds; }
    qint64 uptime() const override { return elapsed_ * 1000; }
    /// The main thread moves the clock, other threads wait until it was moved far enough.
    void sleep(double seconds) override { Signal().wait(seconds); }

    static constexpr qint64 never = std::numeric_limits<qint64>::max();
    qint64 elapsed() const { return elapsed_; }
    qint64 after(double seconds) const
    {
        constexpr double longest = 1e9;
        return seconds < longest ? elapsed_ + std::llround(seconds * microseconds) : never;
    }
    void moveTo(qint64 moment) { elapsed_ = std::max<qint64>(elapsed_, moment); }
    void setWallClock(Moment moment) { wallClockAtStart_ = moment - double(elapsed_) / microseconds; }

private:
    static constexpr double microseconds = 1e6;

    std::atomic<qint64> elapsed_ = 0;
    std::atomic<Moment> wallClockAtStart_;
};

} // namespace Platform

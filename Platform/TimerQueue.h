#pragma once

#include "Platform/Timer.h"

#include <QtGlobal>

#include <array>
#include <limits>
#include <set>

namespace Platform
{

class MainLoop;

/// A timer as its queue knows it. Times are microseconds of the clock's uptime, which a change of the wall
/// clock leaves alone: finer than that, the same moment reached in two ways could be two moments.
struct Timer::State {
    Handler handler;
    WhileModal whileModal;
    qint64 interval;             ///< 0 when it fires only once
    TimerQueue *queue = nullptr; ///< null once the timer has ended
    qint64 due = 0;
    quint64 order = 0; ///< decides between equal moments: who was set first fires first
    bool isFiring = false;
};

/// The timers of a main loop.
class TimerQueue
{
public:
    static constexpr qint64 never = std::numeric_limits<qint64>::max();

    TimerQueue(Clock &clock, MainLoop &loop) : clock_(clock), loop_(loop) {}
    ~TimerQueue();
    TimerQueue(const TimerQueue &) = delete;
    TimerQueue &operator=(const TimerQueue &) = delete;

    /// Fires the first timer, if it is due. One at a time, so that other events get their turn in between.
    void fireDue();
    void setModal(bool isModal);

    void set(const std::shared_ptr<Timer::State> &timer, Moment moment);
    void remove(const std::shared_ptr<Timer::State> &timer);
    Moment fireDateOf(const Timer::State &timer) const;

private:
    struct FiresSooner {
        bool operator()(const std::shared_ptr<Timer::State> &one,
                        const std::shared_ptr<Timer::State> &other) const
        {
            return one->due != other->due ? one->due < other->due : one->order < other->order;
        }
    };
    using Waiting = std::set<std::shared_ptr<Timer::State>, FiresSooner>;

    Waiting &waitingLike(const Timer::State &timer) { return waiting_[size_t(timer.whileModal)]; }
    Waiting &nextWaiting();
    qint64 uptime() const { return clock_.uptime() / 1000; }
    void tellLoop();

    Clock &clock_;
    MainLoop &loop_;
    std::array<Waiting, 2> waiting_; ///< by `WhileModal`
    bool isModal_ = false;
    quint64 lastOrder_ = 0;
    qint64 toldLoop_ = never; ///< when it shall call `fireDue`
};

} // namespace Platform

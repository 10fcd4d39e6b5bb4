#include "Platform/Timer.h"

#include "Platform/Machine.h"
#include "Platform/TimerQueue.h"

#include <algorithm>
#include <cmath>

namespace Platform
{

namespace
{

constexpr qint64 microseconds = 1'000'000;
constexpr qint64 nothing = std::numeric_limits<qint64>::min();
/// A shorter one would keep the loop busy with nothing else.
constexpr qint64 shortestInterval = 1000;

qint64 intervalOf(double seconds)
{
    if (!(seconds > 0))
        return 0;
    return std::max<qint64>(std::llround(std::min(seconds, distantFuture) * microseconds), shortestInterval);
}

} // namespace

Timer &Timer::operator=(Timer &&other) noexcept
{
    if (this != &other) {
        invalidate();
        state_ = std::move(other.state_);
    }
    return *this;
}

void Timer::start(Moment first, double interval, Handler handler, WhileModal whileModal)
{
    invalidate();
    TimerQueue &queue = Machine::current().mainLoop().timers();
    state_ = std::make_shared<State>(State{std::move(handler), whileModal, intervalOf(interval), &queue});
    queue.set(state_, first);
}

void Timer::startOnce(Moment moment, Handler handler, WhileModal whileModal)
{
    start(moment, 0, std::move(handler), whileModal);
}

void Timer::invalidate()
{
    if (isValid())
        state_->queue->remove(state_);
    state_.reset();
}

bool Timer::isValid() const { return state_ && state_->queue; }

void Timer::setFireDate(Moment moment)
{
    if (isValid())
        state_->queue->set(state_, moment);
}

Moment Timer::fireDate() const { return isValid() ? state_->queue->fireDateOf(*state_) : distantFuture; }

TimerQueue::~TimerQueue()
{
    // Shared objects that live until the process ends may still have timers.
    for (const Waiting &waiting : waiting_) {
        for (const auto &timer : waiting)
            timer->queue = nullptr;
    }
}

void TimerQueue::set(const std::shared_ptr<Timer::State> &timer, Moment moment)
{
    Waiting &waiting = waitingLike(*timer);
    auto place = waiting.extract(timer);
    const double seconds = std::max(moment, -distantFuture) - clock_.now();
    timer->due = moment < distantFuture ? uptime() + std::llround(seconds * microseconds) : never;
    timer->order = ++lastOrder_;
    if (place)
        waiting.insert(std::move(place));
    else if (!timer->isFiring)
        waiting.insert(timer);
    tellLoop();
}

void TimerQueue::remove(const std::shared_ptr<Timer::State> &timer)
{
    waitingLike(*timer).erase(timer);
    timer->queue = nullptr;
    tellLoop();
}

Moment TimerQueue::fireDateOf(const Timer::State &timer) const
{
    return timer.due == never ? distantFuture : clock_.now() + double(timer.due - uptime()) / microseconds;
}

TimerQueue::Waiting &TimerQueue::nextWaiting()
{
    Waiting &resting = waiting_[size_t(WhileModal::Rest)];
    Waiting &firing = waiting_[size_t(WhileModal::Fire)];
    if (isModal_ || resting.empty())
        return firing;
    return firing.empty() || FiresSooner()(*resting.begin(), *firing.begin()) ? resting : firing;
}

void TimerQueue::fireDue()
{
    toldLoop_ = nothing;
    Waiting &waiting = nextWaiting();
    if (waiting.empty() || (*waiting.begin())->due > uptime())
        return tellLoop();

    // While its handler runs a timer waits for nothing, so a loop within the handler does not fire it again.
    auto place = waiting.extract(waiting.begin());
    const std::shared_ptr<Timer::State> timer = place.value();
    if (timer->interval)
        timer->due += ((uptime() - timer->due) / timer->interval + 1) * timer->interval;
    else
        timer->queue = nullptr;
    tellLoop();

    timer->isFiring = true;
    timer->handler();
    timer->isFiring = false;
    if (timer->queue)
        waiting.insert(std::move(place));
    tellLoop();
}

void TimerQueue::setModal(bool isModal)
{
    isModal_ = isModal;
    tellLoop();
}

void TimerQueue::tellLoop()
{
    const Waiting &waiting = nextWaiting();
    const qint64 next = waiting.empty() ? never : (*waiting.begin())->due;
    if (next != toldLoop_) {
        toldLoop_ = next;
        loop_.wakeAt(next);
    }
}

} // namespace Platform

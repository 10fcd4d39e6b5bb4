#include "Platform/SimulatedMachine.h"

#include "Platform/TimerQueue.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <deque>
#include <mutex>
#include <thread>

namespace Platform
{

namespace
{

constexpr double microseconds = 1e6;

class SimulatedClock : public Clock
{
public:
    Moment now() const override { return wallClockAtStart_ + double(elapsed_) / microseconds; }
    qint64 uptime() const override { return elapsed_ * 1000; }

    /// The main thread moves the clock, other threads wait until it was moved far enough.
    void sleep(double seconds) override
    {
        const qint64 end = after(seconds);
        if (std::this_thread::get_id() == mainThread_)
            moveTo(end);
        for (qint64 moment = elapsed_; moment < end; moment = elapsed_)
            elapsed_.wait(moment);
    }

    qint64 elapsed() const { return elapsed_; }
    qint64 after(double seconds) const { return elapsed_ + std::llround(seconds * microseconds); }

    void moveTo(qint64 moment)
    {
        elapsed_ = std::max<qint64>(elapsed_, moment);
        elapsed_.notify_all();
    }

    void setWallClock(Moment moment) { wallClockAtStart_ = moment - double(elapsed_) / microseconds; }

private:
    const std::thread::id mainThread_ = std::this_thread::get_id();
    std::atomic<qint64> elapsed_ = 0; ///< microseconds
    std::atomic<Moment> wallClockAtStart_ = SimulatedMachine::start;
};

class SimulatedLoop : public MainLoop
{
public:
    explicit SimulatedLoop(SimulatedClock &clock) : MainLoop(clock), clock_(clock) {}

    void callLater(std::function<void()> call) override
    {
        const std::lock_guard lock(mutex_);
        calls_.push_back(std::move(call));
    }

    /// Lets time pass from timer to timer. Ends too when nothing is left that could stop it.
    int run() override
    {
        endTurn();
        while (!isStopped_ && runTurn(TimerQueue::never - 1)) {
        }
        isStopped_ = false;
        return std::exchange(result_, 0);
    }

    void stop(int result) override
    {
        isStopped_ = true;
        result_ = result;
    }

    void runUntil(qint64 end)
    {
        endTurn(); // that of the caller
        while (runTurn(end)) {
        }
        clock_.moveTo(end);
    }

protected:
    void wakeAt(qint64 uptime) override { nextTimer_ = uptime; }

private:
    /// Runs the first queued call or else the first timer that is due until then; answers whether there was
    /// one.
    bool runTurn(qint64 end)
    {
        if (const auto call = takeCall()) {
            call();
        } else if (nextTimer_ <= end) {
            clock_.moveTo(nextTimer_);
            timers().fireDue();
        } else {
            return false;
        }
        endTurn();
        return true;
    }

    std::function<void()> takeCall()
    {
        const std::lock_guard lock(mutex_);
        if (calls_.empty())
            return {};
        const auto call = std::move(calls_.front());
        calls_.pop_front();
        return call;
    }

    SimulatedClock &clock_;
    std::mutex mutex_;
    std::deque<std::function<void()>> calls_;
    qint64 nextTimer_ = TimerQueue::never;
    bool isStopped_ = false;
    int result_ = 0;
};

} // namespace

struct SimulatedMachine::Parts {
    SimulatedClock clock;
    SimulatedLoop loop{clock};
    SimulatedHIDSystem hid{loop};
    SimulatedApplications applications;
};

SimulatedMachine::SimulatedMachine() : parts_(std::make_unique<Parts>()) {}

SimulatedMachine::~SimulatedMachine() = default;

Clock &SimulatedMachine::clock() { return parts_->clock; }

MainLoop &SimulatedMachine::mainLoop() { return parts_->loop; }

SimulatedHIDSystem &SimulatedMachine::hid() { return parts_->hid; }

SimulatedApplications &SimulatedMachine::applications() { return parts_->applications; }

void SimulatedMachine::settle() { advance(0); }

void SimulatedMachine::advance(double seconds) { parts_->loop.runUntil(parts_->clock.after(seconds)); }

void SimulatedMachine::setWallClock(Moment moment) { parts_->clock.setWallClock(moment); }

} // namespace Platform

#include "Platform/Simulated/SimulatedMachine.h"

#include "Platform/Linux/LinuxThreads.h"
#include "Platform/Simulated/SimulatedDriver.h"
#include "Platform/Simulated/SimulatedOtherPrograms.h"
#include "Platform/Simulated/SimulatedThreads.h"
#include "Platform/TimerQueue.h"

#include <algorithm>
#include <deque>
#include <mutex>

namespace Platform
{

namespace
{

class SimulatedLoop : public MainLoop
{
public:
    SimulatedLoop(SimulatedClock &clock, SimulatedThreads &threads)
        : MainLoop(clock), clock_(clock), threads_(threads)
    {
    }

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
    /// Runs the first queued call, or else a thread that need not wait, or else lets time pass until the next
    /// timer or thread. Answers whether there was anything to do until then.
    bool runTurn(qint64 end)
    {
        if (const auto call = takeCall()) {
            call();
        } else if (threads_.runFirst()) {
            return true;
        } else if (threads_.nextEnd() < std::min(nextTimer_, end + 1)) {
            clock_.moveTo(threads_.nextEnd());
            return true;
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
        auto call = std::move(calls_.front());
        calls_.pop_front();
        return call;
    }

    SimulatedClock &clock_;
    SimulatedThreads &threads_;
    std::mutex mutex_;
    std::deque<std::function<void()>> calls_;
    qint64 nextTimer_ = TimerQueue::never;
    bool isStopped_ = false;
    int result_ = 0;
};

} // namespace

struct SimulatedMachine::Parts {
    Parts(SimulatedMachine &owner, Clock *realClock, MainLoop *realLoop)
        : machine(owner), clock(realClock ? *realClock : ownClock), loop(realLoop ? *realLoop : ownLoop)
    {
    }

    SimulatedMachine &machine;
    SimulatedClock ownClock{start};
    SimulatedThreads ownThreads{ownClock};
    SimulatedLoop ownLoop{ownClock, ownThreads};
    Clock &clock;
    MainLoop &loop;
    SimulatedHIDSystem hid{machine, loop};
    SimulatedApplications applications;
    SimulatedDesktop desktop{clock};
    SimulatedKeyboardLayouts keyboardLayouts;
    SimulatedSession session;
    SimulatedDriver driver;
    SimulatedOtherPrograms otherPrograms{desktop};
    std::optional<LinuxThreads> realThreads; ///< which use all the others
    Threads *threads = &ownThreads;          ///< the real ones also while these end
};

SimulatedMachine::SimulatedMachine() : parts_(std::make_unique<Parts>(*this, nullptr, nullptr)) {}

SimulatedMachine::SimulatedMachine(Clock &realClock, MainLoop &realLoop)
    : parts_(std::make_unique<Parts>(*this, &realClock, &realLoop))
{
    parts_->threads = &parts_->realThreads.emplace();
}

SimulatedMachine::~SimulatedMachine()
{
    parts_->realThreads.reset();
    hid().published_.clear();
}

Clock &SimulatedMachine::clock() { return parts_->clock; }

MainLoop &SimulatedMachine::mainLoop() { return parts_->loop; }

SimulatedHIDSystem &SimulatedMachine::hid() { return parts_->hid; }

SimulatedApplications &SimulatedMachine::applications() { return parts_->applications; }

Threads &SimulatedMachine::threads() { return *parts_->threads; }

SimulatedDesktop &SimulatedMachine::desktop() { return parts_->desktop; }

SimulatedKeyboardLayouts &SimulatedMachine::keyboardLayouts() { return parts_->keyboardLayouts; }

SimulatedSession &SimulatedMachine::session() { return parts_->session; }

Driver &SimulatedMachine::driver() { return parts_->driver; }

Launcher &SimulatedMachine::launcher() { return otherPrograms(); }

Sounds &SimulatedMachine::sounds() { return otherPrograms(); }

ScriptComponent &SimulatedMachine::scripts() { return otherPrograms(); }

SimulatedOtherPrograms &SimulatedMachine::otherPrograms() { return parts_->otherPrograms; }

void SimulatedMachine::settle() { advance(0); }

void SimulatedMachine::advance(double seconds) { parts_->ownLoop.runUntil(parts_->ownClock.after(seconds)); }

void SimulatedMachine::setWallClock(Moment moment) { parts_->ownClock.setWallClock(moment); }

} // namespace Platform

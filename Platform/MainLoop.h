#pragma once

#include "Platform/Clock.h"

#include <functional>
#include <memory>

namespace Platform
{

class TimerQueue;

/// The loop of the main thread. Each thing that it runs, a user's event, a timer or a queued call, is one turn.
class MainLoop
{
public:
    explicit MainLoop(Clock &clock);
    virtual ~MainLoop();
    MainLoop(const MainLoop &) = delete;
    MainLoop &operator=(const MainLoop &) = delete;

    /// Queues a call as a turn of its own. From any thread.
    virtual void callLater(std::function<void()> call) = 0;
    /// Runs the call once when the current turn is over, before anything else runs.
    virtual void callAfterTurn(std::function<void()> call) = 0;

    /// Runs until `stop`, and answers what that was given.
    virtual int run() = 0;
    virtual void stop(int result = 0) = 0;

    /// While a menu is tracked or a modal window runs, the timers that rest then do. Calls nest.
    void beginModal();
    void endModal();

    TimerQueue &timers() { return *timers_; }

protected:
    /// Told whenever the moment at which `TimerQueue::fireDue` must next be called has changed.
    virtual void wakeAt(Moment moment) = 0;

private:
    friend class TimerQueue;
    std::unique_ptr<TimerQueue> timers_;
};

} // namespace Platform

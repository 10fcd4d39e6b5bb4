#pragma once

#include "Platform/Clock.h"

#include <functional>
#include <memory>
#include <vector>

namespace Platform
{

class TimerQueue;

/// The loop of the main thread. Each user's event, timer or queued call that it runs is one turn.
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
    void callAfterTurn(std::function<void()> call);
    /// The number of the current turn: what is done under the same number belongs to the same event.
    quint64 turn() const { return turn_; }

    /// Runs until `stop`, and answers what that was given.
    virtual int run() = 0;
    virtual void stop(int result = 0) = 0;

    /// While a menu is tracked or a modal window runs, the timers that rest then do. Calls nest.
    void beginModal();
    void endModal();

    TimerQueue &timers() { return *timers_; }

protected:
    /// Told whenever the moment at which `TimerQueue::fireDue` must next be called has changed. The moment is
    /// in microseconds of the clock's uptime.
    virtual void wakeAt(qint64 uptime) = 0;
    /// To be called after each turn.
    void endTurn();

private:
    friend class TimerQueue;
    std::unique_ptr<TimerQueue> timers_;
    std::vector<std::function<void()>> afterTurn_;
    quint64 turn_ = 0;
    int modalDepth_ = 0;
};

} // namespace Platform

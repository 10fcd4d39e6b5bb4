#pragma once

#include "Platform/Clock.h"
#include "Programming/Page/ActionElement.h"

#include <optional>

/// Base of the blocks whose output depends on time. Each has one timer, which its page keeps. Firings stay on
/// a grid from the start on, so that late ones don't shift the later ones.
class TimingElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// A time that a user typed, rounded to 0.01 s.
    static double roundedTimingValue(double seconds);

    /// Seconds as users read them: with at most two decimals.
    static QString secondsText(double seconds);

    /// Called by the page when the timer fires. Answers when it is to fire next; nothing when it ends.
    std::optional<Platform::Moment> timerFired();

    void determineInitialValue() override;
    /// What a timer holds ON is OFF for others while its page rests.
    qint32 heardValue() const override { return running_ && !hearsKeys() ? 0 : ActionElement::heardValue(); }
    void willBeAddedToParent(ElementCollection *newParent) override;

protected:
    /// Whether ON has arrived.
    bool isTriggered() const { return input().value() == 1 && input().isFresh(); }

    /// Starts the timer. One that runs keeps its place on the grid: the next firing comes a new period after
    /// the last one was due.
    void startTimer(double interval);
    void stopTimer();
    /// For a block that can't go on yet: has the timer fire again in a moment, and count from there.
    void postpone();
    bool isRunning() const { return running_; }
    /// Stops the timer and forgets what the block was about to do.
    virtual void abortTimer() { stopTimer(); }
    /// Answers whether the timer is to go on.
    virtual bool handleTimer() { return false; }

private:
    Platform::Moment nextFireDate() const;

    double fireInterval_ = 0;
    double nextFiring_ = 0; ///< on the machine's even clock
    bool running_ = false;
};

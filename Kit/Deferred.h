#pragma once

#include "Platform/Clock.h"
#include "Platform/Timer.h"

#include <QObject>

/// Work that is done once, after this turn of the main loop, however often it is asked for. A member of
/// whoever does the work: it is not done after that has gone.
class OnceAfterTurn : QObject
{
public:
    explicit OnceAfterTurn(std::function<void()> work) : work_(std::move(work)) {}

    void request();
    /// For when it was done in the meantime.
    void cancel() { isDue_ = false; }

private:
    std::function<void()> work_;
    bool isDue_ = false;
};

/// The same for what follows the events of devices, of which a second may bring a thousand turns.
class OnceAFrame
{
public:
    explicit OnceAFrame(std::function<void()> work) : work_(std::move(work)) {}

    void request();

private:
    std::function<void()> work_;
    bool isDue_ = false;
    Platform::Timer timer_;
};

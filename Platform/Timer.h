#pragma once

#include "Platform/Clock.h"

#include <functional>
#include <memory>

namespace Platform
{

/// Whether a timer rests while a menu is tracked or a modal window runs.
enum class WhileModal { Rest, Fire };

/// A timer of the main loop. It ends when its object does; its handler may end or restart it.
class Timer
{
public:
    using Handler = std::function<void()>;

    Timer() = default;
    ~Timer() { invalidate(); }
    Timer(Timer &&) noexcept = default;
    Timer &operator=(Timer &&other) noexcept;

    /// Fires at the moment, at once when it is past, and then, with an interval, after each whole interval
    /// from there. Firings that came too late to be met are left out, not made up.
    void start(Moment first, double interval, Handler handler, WhileModal whileModal = WhileModal::Rest);
    void startOnce(Moment moment, Handler handler, WhileModal whileModal = WhileModal::Rest);

    void invalidate();
    /// Whether it will fire, or could after `setFireDate`.
    bool isValid() const;

    /// `distantFuture` puts a repeating timer off until it is set again. Does nothing to an ended timer.
    void setFireDate(Moment moment);
    Moment fireDate() const;

private:
    struct State;
    friend class TimerQueue;
    std::shared_ptr<State> state_;
};

} // namespace Platform

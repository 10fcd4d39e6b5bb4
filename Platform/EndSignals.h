#pragma once

#include <QSocketNotifier>

#include <functional>
#include <memory>

namespace Platform
{

/// Lets a program end in good order when the user or the system ends it with a signal. A second INT or TERM
/// ends it at once, but no HUP does, since a terminal that is closed sends two.
class EndSignals
{
public:
    explicit EndSignals(std::function<void()> end);
    ~EndSignals();

private:
    std::unique_ptr<QSocketNotifier> notifier_;
};

} // namespace Platform

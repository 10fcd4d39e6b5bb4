#pragma once

#include <QDateTime>

#include <limits>

namespace Platform
{

/// A moment: seconds since 2001-01-01 00:00 UTC.
using Moment = double;
inline constexpr Moment distantFuture = 63'113'904'000.0;
inline constexpr double secondsFrom1970To2001 = 978'307'200.0;

QDateTime dateTimeOf(Moment moment);
Moment momentOf(const QDateTime &dateTime);

class Clock
{
public:
    virtual ~Clock() = default;
    virtual Moment now() const = 0;
    /// Nanoseconds since some fixed moment; never goes back.
    virtual qint64 uptime() const = 0;
    /// Lets the calling thread wait.
    virtual void sleep(double seconds) = 0;
};

} // namespace Platform

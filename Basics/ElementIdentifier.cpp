#include "Basics/ElementIdentifier.h"

#include "Platform/Machine.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr quint64 unitsPerSecond = 256'000'000;
constexpr double from1970ToReference = 14'818'500; // 1970-06-21 12:15 UTC
constexpr quint64 century = 3'155'695'200 * unitsPerSecond;
constexpr quint64 step = 256;

quint64 last = 0;
} // namespace

double secondsSinceReferenceDate()
{
    // A machine without a battery may start before that date.
    return std::max(0.0, Platform::now() + Platform::secondsFrom1970To2001 - from1970ToReference);
}

quint64 generateIdentifier(bool inFuture)
{
    const quint64 fromClock =
        quint64(std::llround(secondsSinceReferenceDate() * double(unitsPerSecond))) / step * step;
    last = std::max(fromClock, last + step);
    return inFuture ? last + century : last;
}

QString vxwStringWithElementIdentifier(quint64 identifier) { return QString::number(identifier); }

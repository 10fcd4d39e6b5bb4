#include "Platform/Clock.h"

#include <cmath>

namespace Platform
{

QDateTime dateTimeOf(Moment moment)
{
    return QDateTime::fromMSecsSinceEpoch(std::llround((moment + secondsFrom1970To2001) * 1000)).toUTC();
}

Moment momentOf(const QDateTime &dateTime)
{
    return double(dateTime.toMSecsSinceEpoch()) / 1000 - secondsFrom1970To2001;
}

} // namespace Platform

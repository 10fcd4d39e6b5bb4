#include "Platform/Session.h"

#include <utility>

namespace Platform
{

const NotificationName Session::activeChanged("SessionActiveChanged");
const NotificationName Session::asleepChanged("SessionAsleepChanged");

void Session::setActive(bool isActive)
{
    if (std::exchange(isActive_, isActive) != isActive)
        post(activeChanged, this);
}

void Session::setAsleep(bool isAsleep)
{
    if (std::exchange(isAsleep_, isAsleep) != isAsleep)
        post(asleepChanged, this);
}

} // namespace Platform

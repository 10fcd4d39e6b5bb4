#pragma once

#include "Platform/Notifications.h"

namespace Platform
{

/// Whether the user who runs the program is the one in front of the machine, and whether the machine is about
/// to sleep.
class Session : public Object
{
public:
    /// Another user came to the front, or this one came back.
    static const NotificationName activeChanged;
    /// The machine will sleep when all observers have returned, or it woke.
    static const NotificationName asleepChanged;

    bool isActive() const { return isActive_; }
    bool isAsleep() const { return isAsleep_; }
    /// Whether others are logged in, too, whose programs may use the same devices.
    virtual bool hasOtherUsers() const = 0;

protected:
    void setActive(bool isActive);
    void setAsleep(bool isAsleep);

private:
    bool isActive_ = true;
    bool isAsleep_ = false;
};

} // namespace Platform

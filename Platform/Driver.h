#pragma once

#include "Platform/Notifications.h"

#include <QStringList>

namespace Platform
{

/// The rights to devices have changed, or a module was loaded: what failed for lack of them may work now.
extern const NotificationName DriverChangedNotification;

/// What the system must have and allow so that this user can send keys, read pads and make virtual devices.
class Driver
{
public:
    virtual ~Driver() = default;

    enum Status { Works, NotLoaded, Missing };
    struct State {
        Status status = Works; ///< `Missing` when no request could mend it
        QStringList failures = {};
    };
    /// As it is at this moment. Keyboards never count.
    virtual State state(bool needsVirtualDevices) = 0;

    enum class Answer { Cancelled, Refused, NobodyToAsk, Failed, Submitted };
    using Handler = std::function<void(Answer, const QString &reason)>;
    /// Has the system ask for an administrator's password, and then sets all up. Answers in a later turn of
    /// the main loop; a new request ends one that waits.
    virtual void request(Handler handler) = 0;
    virtual bool canRequest() const = 0;
    /// What does the same in a terminal.
    virtual QString command() const = 0;
};

} // namespace Platform

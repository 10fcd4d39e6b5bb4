#pragma once

#include "Platform/Notifications.h"

extern const Platform::NotificationName HelperControllerHelperDidLaunchNotification;
extern const Platform::NotificationName HelperControllerHelperDidTerminateNotification;

/// Tells, as long as it lives, when the windowless program starts and ends.
class HelperController : public Platform::Object
{
public:
    /// The path of the program; empty on a machine that can't run it.
    explicit HelperController(const QString &program);

    static bool isHelperRunning();
    bool canStart() const { return !program_.isEmpty(); }
    /// Both only ask for it. The first answers the number of the process, or 0.
    qint64 startHelper() const;
    static void stopHelper();

private:
    QString program_;
    bool running_;
    Platform::Observations observations_;
};

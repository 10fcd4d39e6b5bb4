#pragma once

#include "Platform/Applications.h"

/// Posted with the application under `ProcessMonitorApplicationKey`, once for each that is concerned. When no
/// application is in front any more, that is a null one.
extern const Platform::NotificationName ProcessMonitorApplicationLaunchedNotification;
extern const Platform::NotificationName ProcessMonitorApplicationTerminatedNotification;
extern const Platform::NotificationName ProcessMonitorFrontApplicationChangedNotification;
extern const QString ProcessMonitorApplicationKey;

/// Tells when applications start, end and come to the front. Nothing is posted before it was first asked for.
class ProcessMonitor : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    static ProcessMonitor &sharedProcessMonitor();

private:
    ProcessMonitor();
    void listChanged(const Platform::Applications &before, const Platform::Applications &now);

    Platform::Observations observations_;
};

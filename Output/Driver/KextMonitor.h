#pragma once

#include "Platform/Notifications.h"
#include "Platform/Services.h"

/// Posted for every service that a monitor finds.
extern const Platform::NotificationName KextMonitorMatchNotification;

/// Watches for services for as long as it lives: those present now and those that come later, each once. It
/// starts after the creator's current work, so that the creator can add its observer first.
class KextMonitor : public Platform::Object
{
public:
    explicit KextMonitor(const QVariantMap &matchingDictionary);

    /// The service that the notification reports.
    static std::shared_ptr<Platform::Service> matchedService(const Platform::Notification &notification);

private:
    void serviceMatched(const std::shared_ptr<Platform::Service> &service);

    std::shared_ptr<void> watch_;
};

#include "Output/Driver/KextMonitor.h"

#include "Platform/Machine.h"

using namespace Platform;

const NotificationName KextMonitorMatchNotification("KextMonitorMatchNotification");

namespace
{
const QString objectKey = "KextMonitorObjectKey";
}

KextMonitor::KextMonitor(const QVariantMap &matchingDictionary)
    : watch_(Machine::current().services().watch(matchingDictionary,
                                                 [this](const auto &service) { serviceMatched(service); }))
{
}

std::shared_ptr<Service> KextMonitor::matchedService(const Notification &notification)
{
    return notification.info.value(objectKey).value<std::shared_ptr<Service>>();
}

void KextMonitor::serviceMatched(const std::shared_ptr<Service> &service)
{
    post(KextMonitorMatchNotification, this, {{objectKey, QVariant::fromValue(service)}});
}

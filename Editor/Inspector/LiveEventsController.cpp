#include "Editor/Inspector/LiveEventsController.h"

#include "Devices/Sources/SourceController.h"
#include "Devices/Types/ElementType.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Platform/Preferences.h"
#include "Platform/Values.h"

using namespace Platform;

bool LiveEventsController::ignoreEvent(const HIDValueEvent &event, const HIDElement &element)
{
    if (const auto device = std::dynamic_pointer_cast<VXHIDDevice>(element.device())) {
        const auto type = KnownDevicesController::sharedController().elementTypeForEvent(event, *device);
        if ((type && (type->hidden || type->spurious)) ||
            ignoreSource(
                SourceController::sharedSourceController().activitySourceForHIDDevice(*device).get()))
            return true;
    }
    return boolValue(UserDefaults::value("LiveEventsController_IgnoreCommonMouseActivity")).value_or(true) &&
           isCommonMouseElement(element);
}

bool LiveEventsController::ignoreSource(const ActivitySource *source)
{
    if (!source)
        return false;
    const QVariantMap ignored = UserDefaults::value("LiveEventsController_IgnoredActivitySources").toMap();
    for (const auto &[pattern, isIgnored] : ignored.asKeyValueRange())
        if (boolValue(isIgnored).value_or(false) && source->matchesSourceDescriptor(pattern))
            return true;
    return source->hidden();
}

bool LiveEventsController::isCommonMouseElement(const HIDElement &element)
{
    const quint32 usage = element.usage();
    if (element.usagePage() == 0x0C)
        return usage == 0x238; // horizontal pan
    const auto device = element.device();
    if (!device || !(device->isMouse() || device->isPointer() || device->hasUsage(0x0D, 0x01)))
        return false;
    return element.isButton() ? usage == 1 || usage == 2
                              : element.isWheel() || (element.isAxis() && usage <= 0x32);
}

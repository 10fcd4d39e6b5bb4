#include "Support/Sources.h"

#include "Devices/Types/KnownDevicesController.h"
#include "Peribus/Peribus.h"
#include "Support/TestMachine.h"

namespace Sources
{

std::shared_ptr<HIDActivitySource> attach(Platform::SimulatedHID &model, quint32 port)
{
    const SourceController &controller = SourceController::sharedSourceController();
    model.attach(port);
    testMachine().settle();
    return controller.activitySourceForHIDDevice(*Peribus::sharedManager().devices().back());
}

quint32 cookieOf(const HIDActivitySource &source, quint32 usagePage, quint32 usage)
{
    const auto elements = source.device()->elementsWithCriteria(
        {{HIDElementUsagePageKey, usagePage}, {HIDElementUsageKey, usage}});
    return elements.empty() ? 0 : elements.front()->cookie();
}

std::shared_ptr<ElementType> elementTypeOf(const HIDActivitySource &source, quint32 usagePage, quint32 usage)
{
    return KnownDevicesController::sharedController().elementTypeForElement(
        *source.device()->elementWithCookie(cookieOf(source, usagePage, usage)));
}

HIDDeviceAttributes record(const HIDActivitySource &source, quint32 index)
{
    HIDDeviceFields fields = source.device()->fields();
    fields.index = index;
    return HIDDeviceAttributes(fields);
}

} // namespace Sources

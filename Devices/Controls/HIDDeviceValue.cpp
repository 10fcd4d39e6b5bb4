#include "Devices/Controls/HIDDeviceValue.h"

#include "Devices/Types/KnownDevicesController.h"

#include <cstdlib>
#include <ranges>

using namespace Platform;

const Class HIDDeviceValue::classObject{"HIDDeviceValue", &ActivitySourceValue::classObject};

namespace
{

bool isSwitch(const HIDElement &element) { return element.min() == 0 && element.max() == 1; }

bool isShown(const ElementType &elementType)
{
    return !elementType.hidden && !elementType.spurious && !elementType.className().isEmpty();
}

} // namespace

HIDDeviceValue::HIDDeviceValue(const std::shared_ptr<HIDActivitySource> &source) : ActivitySourceValue(source)
{
    const auto deviceType = KnownDevicesController::sharedController().deviceTypeForDevice(*source->device());
    if (!deviceType)
        return;
    // In any order: sorting hundreds of controls by name would hold up every row of the palette.
    const std::array sets{deviceType->standardElementTypeCache(), deviceType->nonStandardElementTypeCache()};
    for (const auto &elementType : sets | std::views::join | std::views::values) {
        const bool isHeardAnyway = isSwitch(*elementType) && elementType->isStandard();
        if (isHeardAnyway || !isShown(*elementType) || elementType->className() == "LEDElement")
            continue;
        if (const auto value = HIDElementValue::hidElementValueWithElement(elementType, source)) {
            value->setDelegate(this);
            elementValues_.push_back(value);
        }
    }
}

HIDDeviceValue::~HIDDeviceValue()
{
    for (const auto &value : elementValues_)
        value->setDelegate(nullptr);
}

bool HIDDeviceValue::startEvents()
{
    const auto source = activitySource();
    if (source && source->coordinator())
        registration_ = source->coordinator()->addDeviceNotification(
            std::static_pointer_cast<HIDDeviceValue>(shared_from_this()));
    for (const auto &value : elementValues_)
        value->startEvents();
    return registration_ != nullptr;
}

void HIDDeviceValue::stopEvents()
{
    registration_.reset();
    for (const auto &value : elementValues_)
        value->stopEvents();
}

std::optional<bool> HIDDeviceValue::activitySourceValueShouldChange(ActivitySourceValue &value, qint64 from,
                                                                    qint64 to)
{
    if (delegate_)
        if (const auto answer = delegate_->activitySourceValueShouldChange(value, from, to))
            return answer;
    return static_cast<HIDElementValue &>(value).isMove(from, to);
}

/// Comes after the controls have heard of the event.
void HIDDeviceValue::handleEvent(const HIDValueEvent &, VXHIDElement *element)
{
    bool isActivity = std::exchange(elementAcceptedChange_, false);
    if (!isActivity && element && isSwitch(*element)) {
        const auto elementType = KnownDevicesController::sharedController().elementTypeForElement(*element);
        isActivity = elementType && isShown(*elementType);
    }
    if (isActivity && delegate_)
        delegate_->activitySourceValueDidChange(*this, 0, 1);
}

#include "Devices/Controls/HIDElementValue.h"

#include "Devices/Types/KnownDevicesController.h"
#include "Platform/Log.h"

using namespace Platform;

const Class HIDElementValue::classObject{"HIDElementValue", &ActivitySourceValue::classObject};

std::shared_ptr<HIDElementValue>
HIDElementValue::hidElementValueWithElement(const std::shared_ptr<ElementType> &elementType,
                                            const std::shared_ptr<HIDActivitySource> &source)
{
    if (!elementType || !source || !source->coordinator())
        return nullptr;
    return std::make_shared<HIDElementValue>(elementType, source);
}

std::shared_ptr<HIDElementValue>
HIDElementValue::hidElementValueWithElementTypeID(qint64 typeID,
                                                  const std::shared_ptr<HIDActivitySource> &source)
{
    if (!source)
        return nullptr;
    const auto deviceType = KnownDevicesController::sharedController().deviceTypeForDevice(*source->device());
    return deviceType ? hidElementValueWithElement(deviceType->elementTypeForTypeID(typeID), source)
                      : nullptr;
}

HIDElementValue::HIDElementValue(const std::shared_ptr<ElementType> &elementType,
                                 const std::shared_ptr<HIDActivitySource> &source)
    : ActivitySourceValue(source), elementType_(elementType), decoding_(decodingOf(*elementType))
{
}

bool HIDElementValue::isMove(qint64 from, qint64 to) const
{
    const qint64 range = std::abs(maxValue() - minValue());
    return elementType_->relative() || range < 10 || std::abs(to - from) > range / 10;
}

// Decoding

/// Element types come from files. One whose decoder can't work counts as a plain control.
HIDElementValue::Decoding HIDElementValue::decodingOf(const ElementType &elementType)
{
    const auto holds = [](bool condition, const char *text) { return condition || logFailed(text); };
    bool canDecode = false;
    if (const auto *array = as<ArrayValueElementType>(&elementType)) {
        canDecode = holds(array->arrayElementSize, "_arrayElementSize") &&
                    holds(array->requisiteValue, "_requisiteValue");
    } else if (const auto *bits = as<BitMaskValueElementType>(&elementType)) {
        canDecode = holds(!bits->maskData.isEmpty(), "[_maskData length]") &&
                    holds(!bits->valueData.isEmpty(), "[_valueData length]") &&
                    holds(bits->maskData.size() == bits->valueData.size(),
                          "[_maskData length] == [_valueData length]");
    } else if (as<OffsetIntValueElementType>(&elementType)) {
        if (elementType.elementTypeBehavior == "ScrollDial")
            return Decoding::ScrollDial;
        canDecode = true;
    }
    return canDecode ? Decoding::OfType : Decoding::None;
}

qint64 HIDElementValue::decoded(const HIDValueEvent &event) const
{
    return decoding_ == Decoding::None ? event.integer : elementType_->valueFromEvent(event);
}

/// The shorter way round; backward when both are equally long.
qint64 HIDElementValue::turnOfDial(qint64 from, qint64 to) const
{
    const qint64 positions = elementType_->max() - elementType_->min() + 1;
    const qint64 forward = to < from ? to - from + positions : to - from;
    const qint64 backward = forward - positions;
    return to == from || forward < -backward ? forward : backward;
}

qint64 HIDElementValue::minValue() const
{
    if (decoding_ == Decoding::None)
        return elementType_->min();
    return decoding_ == Decoding::ScrollDial ? (elementType_->min() - elementType_->max()) / 2 : 0;
}

qint64 HIDElementValue::maxValue() const
{
    if (decoding_ == Decoding::None)
        return elementType_->max();
    return decoding_ == Decoding::ScrollDial ? (elementType_->max() - elementType_->min()) / 2 : 1;
}

// Events

/// A dial at rest is not being turned, wherever it stands.
void HIDElementValue::readDevice()
{
    const auto source = activitySource();
    HIDValueEvent event;
    event.cookie = elementType_->cookie();
    if (decoding_ != Decoding::ScrollDial && source && source->device()->getInput(event))
        currentValue_ = decoded(event);
}

bool HIDElementValue::startEvents()
{
    if (registration_)
        return true;
    const auto source = activitySource();
    if (!source || !source->coordinator()->isAvailable())
        return false;
    readDevice();
    registration_ = source->coordinator()->addElementNotification(
        std::static_pointer_cast<HIDElementValue>(shared_from_this()), elementType_->cookie());
    return registration_ != nullptr;
}

qint64 HIDElementValue::currentValue()
{
    if (!registration_)
        readDevice();
    return currentValue_;
}

void HIDElementValue::handleEvent(const HIDValueEvent &event, VXHIDElement *)
{
    const qint64 input = decoded(event);
    const std::optional<qint64> last = std::exchange(lastInput_, input);
    if (event.isInitial)
        return settleTo(input);
    if (decoding_ != Decoding::None && elementType_->polling && input == last)
        return;

    const qint64 value = decoding_ == Decoding::ScrollDial ? turnOfDial(last.value_or(input), input) : input;
    // What moves may move as far again. Anything else that says the same twice says nothing.
    const bool moves = elementType_->relative() && !(elementType_->min() == 0 && elementType_->max() == 1);
    if (value != currentValue_ || moves)
        changeCurrentValueTo(value);
}

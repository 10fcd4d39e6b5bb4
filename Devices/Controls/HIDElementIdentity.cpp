#include "Devices/Controls/HIDElementIdentity.h"

#include "Devices/Controls/AttributesAdditions.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Platform/Log.h"
#include "Platform/TextFormat.h"

using namespace Platform;

namespace
{

constexpr auto typeIDKey = "ElementTypeID";

std::shared_ptr<DeviceType> deviceTypeOf(const HIDElementAttributes &attributes)
{
    const auto device = attributes.device();
    return device ? KnownDevicesController::sharedController().deviceTypeForDevice(*device) : nullptr;
}

std::shared_ptr<ElementType> bestElementType(const HIDElementAttributes &attributes)
{
    return KnownDevicesController::sharedController().bestElementTypeForElementAttributes(attributes, true);
}

/// Whether the element type can be the control that the record tells of.
bool fits(const ElementType &type, const HIDElementAttributes &record)
{
    // A switch and its lamp may have the same usage.
    const quint32 direction = HIDElement::convertElementTypeToMask(record.type());
    return type.matches(record, HIDElement::UsagePage | HIDElement::Usage) &&
           (!direction || type.typeMatchesMask(direction));
}

std::shared_ptr<ElementType> findControl(const DeviceType &device, const HIDElementAttributes &record,
                                         qint64 savedID)
{
    const auto numbered = device.elementTypeForTypeID(savedID);
    if (savedID < 0 || !record.usagePage() || !record.usage())
        return numbered;
    // Lights that a device does not declare have the same numbers everywhere, and no usages of their own.
    const auto isUndeclared = [&](const ElementType &type) {
        return type.cookie() > device.maxCookie() && !record.typeMatchesMask(HIDElement::Inputs);
    };
    if (numbered && (fits(*numbered, record) || isUndeclared(*numbered)))
        return numbered;

    std::shared_ptr<ElementType> best;
    const auto rank = [&](const ElementType &type) {
        return std::tuple(type.cookie() == record.cookie(), type.name() == record.name(), !type.spurious);
    };
    for (const auto &[id, type] : device.standardElementTypeCache())
        if (fits(*type, record) && (!best || rank(*type) > rank(*best)))
            best = type;
    // An ID that is not the cookie may have been that of a control with a decoder.
    return best || savedID == record.cookie() ? best : bestElementType(record);
}

/// From the forms that older documents have. Null when the block has no control, nothing when its dictionary
/// is bad.
std::optional<std::shared_ptr<HIDElementAttributes>> olderAttributes(const QVariantMap &block)
{
    const QVariant descriptor = block.value("HIDElementDescriptor");
    if (descriptor.isValid() && !isDictionary(descriptor)) {
        logNotA("object", "dictionary");
        return {};
    }
    QVariantMap dictionary;
    if (descriptor.isValid())
        dictionary = elementAttributesDictionaryWithDescriptor(descriptor.toMap());
    for (const auto &[key, newKey] :
         {std::pair("MaximumValue", HIDElementMaxKey), std::pair("MinimumValue", HIDElementMinKey)}) {
        if (!block.contains(key))
            continue;
        const QVariant limit = readValue(block.value(key), Reading::Integer);
        if (!limit.isValid())
            return {};
        dictionary.insert(newKey, limit);
    }
    auto attributes = HIDElementAttributes::attributesWithDictionary(dictionary);
    return attributes ? attributes : elementAttributesWithBlockDictionary(block);
}

} // namespace

const Class HIDElementIdentity::classObject{"HIDElementIdentity", &Object::classObject};

HIDElementIdentity::HIDElementIdentity(const HIDElementAttributes &attributes, qint64 typeID)
    : saved_(std::make_shared<HIDElementAttributes>(attributes.fields(), attributes.deviceAttributes(),
                                                    attributes.properties())),
      savedTypeID_(typeID ? typeID : qint32(attributes.cookie())),
      elementAttributes_(saved_)
{
    if (const auto type = elementType())
        elementAttributes_ = attributesByApplyingElementType(attributes, type.get());
}

qint64 HIDElementIdentity::elementTypeID() const
{
    if (const auto type = elementType())
        return type->typeID;
    const auto device = deviceType();
    return device && device->elementTypeForTypeID(savedTypeID_) ? 0 : savedTypeID_;
}

std::shared_ptr<DeviceType> HIDElementIdentity::deviceType() const
{
    return deviceTypeOf(*elementAttributes_);
}

std::shared_ptr<ElementType> HIDElementIdentity::elementType() const
{
    const auto device = deviceType();
    return device ? findControl(*device, *saved_, savedTypeID_) : nullptr;
}

void HIDElementIdentity::takeAttributesFromElement(const VXHIDElement &element)
{
    elementAttributes_ = element.attributes();
}

bool HIDElementIdentity::isEqual(const HIDElementIdentity &other) const
{
    const auto type = elementType();
    const auto otherType = other.elementType();
    return type && otherType && type->isEqual(*otherType);
}

QString HIDElementIdentity::description() const
{
    return formatted("%@: a:%@ id:%ld", Object::description(), elementAttributes_->description(),
                     elementTypeID());
}

void HIDElementIdentity::addToDictionary(QVariantMap &dictionary) const
{
    dictionary.insert(HIDElementAttributesKey, saved_->dictRepresentation(true));
    dictionary.insert(typeIDKey, savedTypeID_);
}

std::optional<std::shared_ptr<HIDElementIdentity>>
HIDElementIdentity::withDictionary(const QVariantMap &dictionary)
{
    const QVariant savedID = readValue(dictionary.value(typeIDKey, 0), Reading::Integer);
    if (!savedID.isValid())
        return {};
    const qint64 typeID = savedID.toLongLong();

    const QVariant record = dictionary.value(HIDElementAttributesKey);
    if (record.isValid() && !isDictionary(record)) {
        logNoResponse("object", "objectForKey:");
        return {};
    }
    if (const auto attributes = HIDElementAttributes::attributesWithDictionary(record))
        return std::make_shared<HIDElementIdentity>(*attributes, typeID);

    const auto attributes = olderAttributes(dictionary);
    if (!attributes)
        return {};
    if (!*attributes)
        return nullptr;
    return std::make_shared<HIDElementIdentity>(**attributes, typeID);
}

std::shared_ptr<HIDElementIdentity>
HIDElementIdentity::byChanging(const HIDElementIdentity *current, std::shared_ptr<HIDDeviceAttributes> device,
                               qint64 deviceIndex, std::shared_ptr<HIDElementAttributes> element)
{
    const auto currentDevice = current ? current->deviceAttributes() : nullptr;
    if (!device)
        device = currentDevice;
    if (!device)
        return nullptr;
    if (!element)
        element = current ? current->elementAttributes()
                          : HIDElementAttributes::placeholderAttributesWithDeviceAttributes(device);
    if (deviceIndex == sameIndex)
        deviceIndex = currentDevice ? currentDevice->index() : 0;

    HIDDeviceFields fields = device->fields();
    fields.index = quint32(deviceIndex);
    const HIDElementAttributes attributes(element->fields(), std::make_shared<HIDDeviceAttributes>(fields));
    const auto type = bestElementType(attributes);
    return std::make_shared<HIDElementIdentity>(*attributesByApplyingElementType(attributes, type.get()),
                                                type ? type->typeID : 0);
}

std::shared_ptr<HIDElementIdentity>
HIDElementIdentity::withElementType(const ElementType &elementType,
                                    std::shared_ptr<HIDDeviceAttributes> device)
{
    return std::make_shared<HIDElementIdentity>(
        *elementAttributesWithElementType(elementType, std::move(device)), elementType.typeID);
}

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

std::shared_ptr<ElementType> elementTypeOf(const HIDElementAttributes &attributes, qint64 typeID)
{
    const auto type = deviceTypeOf(attributes);
    return type ? type->elementTypeForTypeID(typeID) : nullptr;
}

std::shared_ptr<ElementType> bestElementType(const HIDElementAttributes &attributes)
{
    return KnownDevicesController::sharedController().bestElementTypeForElementAttributes(attributes, true);
}

/// The ID that the control's element type has now, when it was saved with another cookie.
qint64 presentTypeID(qint64 savedID, const HIDElementAttributes &attributes)
{
    if (savedID == 0)
        return attributes.cookie();
    if (savedID < 0 || savedID == attributes.cookie())
        return savedID;
    const auto type = bestElementType(attributes);
    return type ? type->typeID : savedID;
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
    : elementAttributes_(
          attributesByApplyingElementType(attributes, elementTypeOf(attributes, typeID).get())),
      elementTypeID_(typeID)
{
}

std::shared_ptr<DeviceType> HIDElementIdentity::deviceType() const
{
    return deviceTypeOf(*elementAttributes_);
}

std::shared_ptr<ElementType> HIDElementIdentity::elementType() const
{
    return elementTypeOf(*elementAttributes_, elementTypeID_);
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
                     elementTypeID_);
}

void HIDElementIdentity::addToDictionary(QVariantMap &dictionary) const
{
    dictionary.insert(HIDElementAttributesKey, elementAttributes_->dictRepresentation(true));
    dictionary.insert(typeIDKey, elementTypeID_);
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
        return std::make_shared<HIDElementIdentity>(*attributes, presentTypeID(typeID, *attributes));

    const auto attributes = olderAttributes(dictionary);
    if (!attributes)
        return {};
    if (!*attributes)
        return nullptr;
    return std::make_shared<HIDElementIdentity>(**attributes, typeID ? typeID : (*attributes)->cookie());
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
    return std::make_shared<HIDElementIdentity>(attributes, type ? type->typeID : 0);
}

std::shared_ptr<HIDElementIdentity>
HIDElementIdentity::withElementType(const ElementType &elementType,
                                    std::shared_ptr<HIDDeviceAttributes> device)
{
    return std::make_shared<HIDElementIdentity>(
        *elementAttributesWithElementType(elementType, std::move(device)), elementType.typeID);
}

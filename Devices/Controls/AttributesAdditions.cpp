#include "Devices/Controls/AttributesAdditions.h"

#include "Devices/Types/ElementType.h"
#include "Platform/Log.h"
#include "Platform/TextFormat.h"

using namespace Platform;

namespace
{

/// A key of an older dictionary, and what it is called in a record's.
struct OldKey {
    const char *key;
    Reading reading;
    bool required = false;
    const char *newKey = key;
};

constexpr OldKey deviceDescriptorKeys[] = {
    {HIDDeviceLocationIDKey, Reading::Int},        {HIDDeviceManufacturerKey, Reading::String},
    {HIDDeviceProductKey, Reading::String},        {HIDDeviceProductIDKey, Reading::UnsignedInt, true},
    {HIDDeviceTransportKey, Reading::String},      {HIDDeviceUsageKey, Reading::UnsignedInt},
    {HIDDeviceUsagePageKey, Reading::UnsignedInt}, {HIDDeviceVendorIDKey, Reading::UnsignedInt, true},
    {HIDDeviceVersionKey, Reading::Int},           {HIDDeviceSerialNumberKey, Reading::String},
    {"CVDIdentifier", Reading::Identifier},        {HIDDeviceIndexKey, Reading::UnsignedInt},
};

constexpr OldKey elementDescriptorKeys[] = {
    {HIDElementCookieKey, Reading::Int, true},
    {"HIDDeviceDescriptor", Reading::Dictionary, true, HIDDeviceAttributesKey},
    {HIDElementNameKey, Reading::String},
    {"Relative", Reading::Int, false, HIDElementRelativeKey},
    {"Size", Reading::UnsignedInt, false, HIDElementSizeKey},
    {HIDElementTypeKey, Reading::Int, true},
    {HIDElementUsageKey, Reading::UnsignedInt, true},
    {HIDElementUsagePageKey, Reading::UnsignedInt, true},
};

constexpr OldKey deviceKeysOfBlocks[] = {
    {HIDDeviceVendorIDKey, Reading::Integer, true},
    {HIDDeviceProductIDKey, Reading::Integer, true},
    {HIDDeviceVersionKey, Reading::Integer},
    {HIDDeviceIndexKey, Reading::Integer},
    {HIDDeviceSerialNumberKey, Reading::String},
    {HIDDeviceProductKey, Reading::String, true},
    {HIDDeviceManufacturerKey, Reading::String, true},
    {HIDDeviceUsagePageKey, Reading::Integer},
    {HIDDeviceUsageKey, Reading::Integer},
};

constexpr OldKey elementKeysOfBlocks[] = {
    {HIDElementCookieKey, Reading::Integer},
    {HIDElementNameKey, Reading::String},
};

/// Nothing, after a line in the log, when a key is missing or its value is of the wrong kind.
std::optional<QVariantMap> converted(const QVariantMap &dictionary, std::span<const OldKey> keys)
{
    QVariantMap result;
    for (const OldKey &old : keys) {
        const auto found = dictionary.find(old.key);
        if (found == dictionary.end()) {
            if (!old.required)
                continue;
            logNil(qPrintable(old.key));
            return {};
        }
        const QVariant value = readValue(*found, old.reading);
        if (!value.isValid())
            return {};
        result.insert(old.newKey, value);
    }
    return result;
}

/// What a record of an element must have, for those that older documents say little of.
QVariantMap plainElement(int max)
{
    QVariantMap dictionary{{HIDElementMaxKey, max}};
    for (const char *key : {HIDElementMinKey, HIDElementCookieKey, HIDElementRelativeKey, HIDElementSizeKey,
                            HIDElementTypeKey, HIDElementUsagePageKey, HIDElementUsageKey})
        dictionary.insert(key, 0);
    return dictionary;
}

} // namespace

std::shared_ptr<HIDElementAttributes>
elementAttributesWithElementType(const ElementType &elementType, std::shared_ptr<HIDDeviceAttributes> device)
{
    HIDElementFields fields = elementType.fields();
    fields.name = elementType.name();
    return std::make_shared<HIDElementAttributes>(fields, std::move(device));
}

std::shared_ptr<HIDElementAttributes> attributesByApplyingElementType(const HIDElementAttributes &attributes,
                                                                      const ElementType *elementType)
{
    if (elementType)
        return elementAttributesWithElementType(*elementType, attributes.deviceAttributes());
    HIDElementFields fields = attributes.fields();
    fields.cookie = 0;
    return std::make_shared<HIDElementAttributes>(fields, attributes.deviceAttributes(),
                                                  attributes.properties());
}

QVariantMap deviceAttributesDictionaryWithDescriptor(const QVariantMap &descriptor)
{
    auto attributes = converted(descriptor, deviceDescriptorKeys);
    if (!attributes)
        return {};
    // Virtual devices were known by the number that is their serial number now.
    if (const QVariant identifier = attributes->take("CVDIdentifier"); identifier.isValid())
        attributes->insert(HIDDeviceSerialNumberKey, formatted("%qX", identifier.toULongLong()));
    attributes->insert(HIDDeviceMaxCookieKey, 0);
    return *attributes;
}

QVariantMap elementAttributesDictionaryWithDescriptor(const QVariantMap &descriptor)
{
    auto attributes = converted(descriptor, elementDescriptorKeys);
    if (!attributes)
        return {};
    QVariant &device = (*attributes)[HIDDeviceAttributesKey];
    device = deviceAttributesDictionaryWithDescriptor(device.toMap());
    QVariantMap dictionary = plainElement(0);
    dictionary.insert(*attributes);
    return dictionary;
}

std::shared_ptr<HIDElementAttributes> elementAttributesWithBlockDictionary(const QVariantMap &block)
{
    const auto isThere = [&](const OldKey &old) { return !old.required || block.contains(old.key); };
    if (!std::ranges::all_of(deviceKeysOfBlocks, isThere))
        return nullptr;
    const auto device = converted(block, deviceKeysOfBlocks);
    const auto element = device ? converted(block, elementKeysOfBlocks) : std::nullopt;
    if (!element)
        return nullptr;
    QVariantMap dictionary = plainElement(1);
    dictionary.insert(*element);
    dictionary.insert(HIDDeviceAttributesKey, *device);
    return HIDElementAttributes::attributesWithDictionary(dictionary);
}

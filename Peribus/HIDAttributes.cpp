#include "Peribus/HIDAttributes.h"

#include "Platform/PropertyLists/Values.h"
#include "Platform/TextFormat.h"

using namespace Platform;

namespace
{

constexpr quint32 neededOfDevice = HIDDevice::VendorID | HIDDevice::ProductID;
constexpr quint32 neededOfElement = HIDElement::Cookie | HIDElement::Max | HIDElement::Min |
                                    HIDElement::Relative | HIDElement::Size | HIDElement::Type |
                                    HIDElement::UsagePage | HIDElement::Usage;
constexpr quint32 placeholderCookie = 0x7FFFFFFF;

bool hasAll(std::optional<quint32> present, quint32 needed)
{
    return present && (*present & needed) == needed;
}

} // namespace

const Class HIDDeviceAttributes::classObject{"HIDDeviceAttributes", &Object::classObject};

HIDDeviceAttributes::HIDDeviceAttributes(const HIDDeviceFields &fields, Elements elements, quint32 properties)
    : HIDDevice(fields), elements_(std::move(elements)), properties_(properties)
{
}

std::shared_ptr<HIDDeviceAttributes> HIDDeviceAttributes::attributesWithDictionary(const QVariant &dictionary)
{
    const QVariantMap values = dictionary.toMap();
    const QVariant elements = values.value(HIDElementAttributesKey);
    HIDDeviceFields fields;
    const std::optional<quint32> present = readFields(fields, values);
    if (!hasAll(present, neededOfDevice) || (elements.isValid() && !isArray(elements)))
        return nullptr;

    Elements records;
    for (const QVariant &element : elements.toList())
        if (auto record = HIDElementAttributes::attributesWithDictionary(element))
            records.push_back(std::move(record));
    return std::make_shared<HIDDeviceAttributes>(fields, std::move(records), *present);
}

QVariantMap HIDDeviceAttributes::dictRepresentation(bool includeElements) const
{
    QVariantMap dictionary;
    writeFields(fields_, dictionary);
    if (includeElements) {
        QVariantList elements;
        for (const auto &element : elements_)
            elements.append(element->dictRepresentation(false));
        dictionary.insert(HIDElementAttributesKey, elements);
    }
    return dictionary;
}

QString HIDDeviceAttributes::description() const
{
    return formatted(
        "%@ {HIDDeviceAttributes: vid=%lu pid=%lu u=%lu/%lu mc=%lu sn=%@ v=%lu i=%lu l=%lu t=%@ m=%@ "
        "p=%@ b=%@}",
        Object::description(), vendorID(), productID(), usagePage(), usage(), maxCookie(), serialNumber(),
        version(), index(), locationID(), transport(), manufacturer(), product(), bundleID());
}

const Class HIDElementAttributes::classObject{"HIDElementAttributes", &Object::classObject};

HIDElementAttributes::HIDElementAttributes(const HIDElementFields &fields,
                                           std::shared_ptr<HIDDeviceAttributes> device, quint32 properties)
    : HIDElement(fields), device_(std::move(device)), properties_(properties)
{
}

std::shared_ptr<HIDElementAttributes>
HIDElementAttributes::attributesWithDictionary(const QVariant &dictionary)
{
    const QVariantMap values = dictionary.toMap();
    const QVariant device = values.value(HIDDeviceAttributesKey);
    HIDElementFields fields;
    const std::optional<quint32> present = readFields(fields, values);
    if (!hasAll(present, neededOfElement) || (device.isValid() && !isDictionary(device)))
        return nullptr;
    return std::make_shared<HIDElementAttributes>(
        fields, HIDDeviceAttributes::attributesWithDictionary(device), *present);
}

QVariantMap HIDElementAttributes::dictRepresentation(bool includeDevice) const
{
    QVariantMap dictionary;
    writeFields(fields_, dictionary);
    if (includeDevice && device_)
        dictionary.insert(HIDDeviceAttributesKey, device_->dictRepresentation(false));
    return dictionary;
}

std::shared_ptr<HIDElementAttributes>
HIDElementAttributes::placeholderAttributesWithDeviceAttributes(std::shared_ptr<HIDDeviceAttributes> device)
{
    HIDElementFields fields;
    fields.cookie = placeholderCookie;
    fields.type = HIDElementType(0);
    return std::make_shared<HIDElementAttributes>(fields, std::move(device), neededOfElement);
}

bool HIDElementAttributes::isPlaceholderElement() const
{
    return cookie() == placeholderCookie && usagePage() == 0 && usage() == 0;
}

QString HIDElementAttributes::description() const
{
    return formatted("%@ {HIDElementAttributes: c=%lu u=%lu/%lu t=%d s=%lu r=%d m=%ld/%ld n=%@ d=%@}",
                     Object::description(), cookie(), usagePage(), usage(), qint32(type()), size(),
                     int(relative()), min(), max(), name(), device_ ? device_->description() : "(null)");
}

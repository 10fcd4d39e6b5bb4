#include "Peribus/HIDElement.h"

#include "Peribus/RecordFields.h"

#include "Platform/TextFormat.h"

using namespace Platform;

namespace
{

constexpr RecordField<HIDElementFields> table[] = {
    {HIDElement::Cookie, HIDElementCookieKey, &HIDElementFields::cookie},
    {HIDElement::Max, HIDElementMaxKey, &HIDElementFields::logicalMaximum},
    {HIDElement::Min, HIDElementMinKey, &HIDElementFields::logicalMinimum},
    {HIDElement::Name, HIDElementNameKey, &HIDElementFields::name},
    {HIDElement::Relative, HIDElementRelativeKey, &HIDElementFields::relative},
    {HIDElement::Size, HIDElementSizeKey, &HIDElementFields::size},
    {HIDElement::Type, HIDElementTypeKey, &HIDElementFields::type},
    {HIDElement::UsagePage, HIDElementUsagePageKey, &HIDElementFields::usagePage},
    {HIDElement::Usage, HIDElementUsageKey, &HIDElementFields::usage},
};

constexpr quint32 criteriaFields =
    HIDElement::Type | HIDElement::UsagePage | HIDElement::Usage | HIDElement::Cookie;

} // namespace

quint32 HIDElement::convertElementTypeToMask(HIDElementType type)
{
    switch (type) {
    case HIDElementType::Misc:
    case HIDElementType::Button:
    case HIDElementType::Axis:
    case HIDElementType::ScanCodes:
        return Inputs;
    case HIDElementType::Output:
        return Outputs;
    case HIDElementType::Feature:
        return Features;
    case HIDElementType::Collection:
        return Collections;
    }
    return 0;
}

HIDUsageType HIDElement::hidUsageType() const
{
    return HIDNameFinder::sharedNameFinder().hidUsageTypeForUsagePage(usagePage(), usage());
}

bool HIDElement::matches(const HIDElement &other, quint32 fields) const
{
    return areFieldsEqual<HIDElementFields>(table, fields_, other.fields_, fields);
}

bool HIDElement::matchesCriteria(const QVariantMap &criteria) const
{
    HIDElementFields wanted;
    const quint32 present = readFields(wanted, criteria).value_or(0) & criteriaFields;
    return present && areFieldsEqual<HIDElementFields>(table, fields_, wanted, present);
}

QString HIDElement::descriptorString() const { return formatted("%lu:%lu", usagePage(), usage()); }

std::optional<quint32> HIDElement::readFields(HIDElementFields &fields, const QVariantMap &dictionary)
{
    return readRecord<HIDElementFields>(table, fields, dictionary);
}

void HIDElement::writeFields(const HIDElementFields &fields, QVariantMap &dictionary)
{
    writeRecord<HIDElementFields>(table, fields, dictionary);
}

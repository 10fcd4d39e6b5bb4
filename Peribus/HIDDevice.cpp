#include "Peribus/HIDDevice.h"

#include "Peribus/RecordFields.h"

#include "Platform/TextFormat.h"

using namespace Platform;

namespace
{

constexpr RecordField<HIDDeviceFields> table[] = {
    {HIDDevice::Index, HIDDeviceIndexKey, &HIDDeviceFields::index},
    {HIDDevice::LocationID, HIDDeviceLocationIDKey, &HIDDeviceFields::locationID},
    {HIDDevice::Manufacturer, HIDDeviceManufacturerKey, &HIDDeviceFields::manufacturer},
    {HIDDevice::MaxCookie, HIDDeviceMaxCookieKey, &HIDDeviceFields::maxCookie},
    {HIDDevice::ProductID, HIDDeviceProductIDKey, &HIDDeviceFields::productID},
    {HIDDevice::Product, HIDDeviceProductKey, &HIDDeviceFields::product},
    {HIDDevice::SerialNumber, HIDDeviceSerialNumberKey, &HIDDeviceFields::serialNumber},
    {HIDDevice::Transport, HIDDeviceTransportKey, &HIDDeviceFields::transport},
    {HIDDevice::Usage, HIDDeviceUsageKey, &HIDDeviceFields::usage},
    {HIDDevice::UsagePage, HIDDeviceUsagePageKey, &HIDDeviceFields::usagePage},
    {HIDDevice::VendorID, HIDDeviceVendorIDKey, &HIDDeviceFields::vendorID},
    {HIDDevice::Version, HIDDeviceVersionKey, &HIDDeviceFields::version},
    {HIDDevice::BundleID, "CFBundleIdentifier", &HIDDeviceFields::bundleID},
};

/// What says nothing of which device it is.
constexpr quint32 notCompared = HIDDevice::BundleID;
constexpr quint32 noCriteria = HIDDevice::MaxCookie | HIDDevice::BundleID;

bool areEqual(const HIDDeviceFields &one, const HIDDeviceFields &other, quint32 bits)
{
    if (bits & HIDDevice::Index && std::max(one.index, 1u) != std::max(other.index, 1u))
        return false;
    return areFieldsEqual<HIDDeviceFields>(table, one, other, bits & ~quint32(HIDDevice::Index));
}

} // namespace

bool HIDDevice::hasUsage(quint32 page, quint32 usage) const
{
    return fields_.usagePage == page && fields_.usage == usage;
}

bool HIDDevice::isUSBDevice() const { return transport() == HIDDeviceUSBTransport; }
bool HIDDevice::isADBDevice() const { return transport() == HIDDeviceADBTransport; }
bool HIDDevice::isBluetoothDevice() const
{
    return transport() == HIDDeviceBluetoothTransport || transport() == HIDDeviceBLETransport1 ||
           transport() == HIDDeviceBLETransport2;
}

bool HIDDevice::matches(const HIDDevice &other, quint32 fields) const
{
    if (other.usage() == 0)
        fields &= ~quint32(Usage);
    if (other.usagePage() == 0)
        fields &= ~quint32(UsagePage);
    return areEqual(fields_, other.fields_, fields & ~notCompared);
}

bool HIDDevice::matchesCriteria(const QVariantMap &criteria) const
{
    HIDDeviceFields wanted;
    const quint32 present = readFields(wanted, criteria).value_or(0) & ~noCriteria;
    return present && areEqual(fields_, wanted, present);
}

bool HIDDevice::isSameKindAs(const HIDDevice &other) const { return areEqual(fields_, other.fields_, Kind); }

QString HIDDevice::descriptorString() const
{
    return formatted("%lu:%lu:%lu:%lu", vendorID(), productID(), usagePage(), usage());
}

std::optional<quint32> HIDDevice::readFields(HIDDeviceFields &fields, const QVariantMap &dictionary)
{
    return readRecord<HIDDeviceFields>(table, fields, dictionary);
}

void HIDDevice::writeFields(const HIDDeviceFields &fields, QVariantMap &dictionary)
{
    writeRecord<HIDDeviceFields>(table, fields, dictionary);
    if (fields.index == 0)
        dictionary.remove(HIDDeviceIndexKey);
}

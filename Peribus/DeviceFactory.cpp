#include "Peribus/Peribus.h"
#include "Peribus/SpecialDevices.h"

#include <algorithm>

using namespace Platform;

namespace
{

/// Interfaces that do nothing but disturb, and devices whose controls are not the ones that we know.
bool isRefused(const HIDDeviceFields &device, size_t elementCount)
{
    const auto isProduct = [&](quint32 vendor, quint32 product) {
        return device.vendorID == vendor && device.productID == product;
    };
    const bool isKeyboard = device.usagePage == 0x01 && device.usage == 0x06;
    if (isProduct(0x058F, 0x9410) || isProduct(0x03F0, 0x140C))
        return !isKeyboard;
    if (isProduct(0x046D, 0xC626))
        return device.version == 0x0420;
    if (isProduct(0x1532, 0x0040) || isProduct(0x1532, 0x0113))
        return isKeyboard && elementCount > 300;
    return false;
}

std::shared_ptr<VXHIDDevice> makeDevice(const std::shared_ptr<HIDInterface> &hid,
                                        const HIDDeviceFields &fields)
{
    if (auto special = makeSpecialDevice(hid))
        return special;
    const bool hasKeys = fields.usagePage == 0x01 && (fields.usage == 0x06 || fields.usage == 0x07);
    return hasKeys ? std::make_shared<VXHIDKeyboard>(hid) : std::make_shared<VXHIDDevice>(hid);
}

bool isWanted(const HIDDevice &device)
{
    const auto matches = [&](const QVariantMap &criteria) { return device.matchesCriteria(criteria); };
    return std::ranges::none_of(Peribus::disallowedDevices, matches) &&
           (Peribus::allowedDevices.empty() || std::ranges::any_of(Peribus::allowedDevices, matches));
}

} // namespace

std::shared_ptr<VXHIDDevice> VXHIDDevice::deviceWithInterface(const std::shared_ptr<HIDInterface> &hid)
{
    const HIDDeviceFields fields = fieldsOf(*hid);
    if (isRefused(fields, hid->elements().size()) || hid->padInterface() == PadInterface::MediaKeys)
        return nullptr;
    const std::shared_ptr<VXHIDDevice> device = makeDevice(hid, fields);
    return isWanted(*device) ? device : nullptr;
}

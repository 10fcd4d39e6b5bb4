#include "Peribus/Peribus.h"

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

/// Which class serves which devices. No vendor, products or usage page means any.
struct DeviceClass {
    quint32 vendorID;
    std::vector<quint32> productIDs;
    quint32 usagePage;
    quint32 usage;
    std::shared_ptr<VXHIDDevice> (*make)(const std::shared_ptr<HIDInterface> &hid);

    bool serves(const HIDDeviceFields &device) const
    {
        return (!vendorID || vendorID == device.vendorID) &&
               (productIDs.empty() || std::ranges::count(productIDs, device.productID)) &&
               (!usagePage || (usagePage == device.usagePage && usage == device.usage));
    }
};

template <class Device>
std::shared_ptr<VXHIDDevice> makeDevice(const std::shared_ptr<HIDInterface> &hid)
{
    return std::make_shared<Device>(hid);
}

/// The first that serves a device is its class, so those for certain products stand before the general ones.
const std::vector<DeviceClass> &deviceClasses()
{
    static const std::vector<DeviceClass> classes = {
        {0, {}, 0x01, 0x06, makeDevice<VXHIDKeyboard>},
        {0, {}, 0x01, 0x07, makeDevice<VXHIDKeyboard>},
        {0, {}, 0, 0, makeDevice<VXHIDDevice>},
    };
    return classes;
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
    if (isRefused(fields, hid->elements().size()))
        return nullptr;
    const auto found =
        std::ranges::find_if(deviceClasses(), [&](const DeviceClass &row) { return row.serves(fields); });
    const std::shared_ptr<VXHIDDevice> device = found->make(hid);
    return isWanted(*device) ? device : nullptr;
}

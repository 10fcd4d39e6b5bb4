#include "Devices/Controls/HIDAdditions.h"

#include "Devices/DeviceProgramming.h"

using namespace Platform;

bool isCorvaneVirtualDevice(const HIDDevice &device)
{
    return device.fields().manufacturer == CorvaneManufacturer && device.vendorID() == device.productID() &&
           !device.serialNumber().isEmpty();
}

quint32 kindFieldsOf(const HIDDevice &device)
{
    constexpr quint32 ofVirtualDevice = HIDDevice::Manufacturer | HIDDevice::UsagePage | HIDDevice::Usage;
    return isCorvaneVirtualDevice(device) ? ofVirtualDevice : quint32(HIDDevice::Kind);
}

bool isOfKindOf(const HIDDevice &device, const HIDDevice &other)
{
    return device.matches(other, kindFieldsOf(other));
}

bool isOrphanedDevice(const HIDDevice &device)
{
    return isCorvaneVirtualDevice(device) && DeviceProgramming::current &&
           !DeviceProgramming::current->virtualDeviceWithSerialNumber(device.serialNumber());
}

QString standardClass(const HIDElement &element)
{
    if (element.isHat())
        return "HatswitchElement";
    if (element.usagePage() == 8 && element.size() == 1)
        return "LEDElement";
    if (element.isButton())
        return "ButtonElement";
    const HIDElementType type = element.type();
    if (type != HIDElementType::Misc && type != HIDElementType::Button && type != HIDElementType::Axis)
        return {};
    if (element.size() == 1 || (element.min() == 0 && element.max() == 1))
        return "ButtonElement";
    return element.size() <= 32 ? "AxisElement" : QString();
}

#include "Devices/UsedDevices.h"

#include "Basics/ProgramRole.h"
#include "Devices/Controls/HIDAdditions.h"
#include "Devices/DeviceProgramming.h"
#include "Peribus/Peribus.h"

namespace
{

QVariantMap product(quint32 vendorID, quint32 productID)
{
    return {{HIDDeviceVendorIDKey, vendorID}, {HIDDeviceProductIDKey, productID}};
}

QVariantMap productWithSerialNumber(quint32 vendorID, quint32 productID, const char *serialNumber)
{
    QVariantMap criteria = product(vendorID, productID);
    criteria.insert(HIDDeviceSerialNumberKey, serialNumber);
    return criteria;
}

QVariantMap usage(quint32 page, quint32 usage)
{
    return {{HIDDeviceUsagePageKey, page}, {HIDDeviceUsageKey, usage}};
}

} // namespace

void useOwnChoiceOfDevices()
{
    Peribus::createElements = programRole() == ProgramRole::Editor;
    Peribus::virtualManufacturer = CorvaneManufacturer;
    Peribus::disallowedDevices = {
        {{HIDDeviceVendorIDKey, 0},
         {HIDDeviceProductIDKey, 0},
         {HIDDeviceManufacturerKey, "Gantrix-Private"}},
        productWithSerialNumber(0x05AC, 0xFFFF, "GX001"),
        productWithSerialNumber(0x05AC, 0xFFFF, "GX002"),
        productWithSerialNumber(0x05AC, 0xFFFF, "GX003"),
        productWithSerialNumber(0x05AC, 0xFFFF, "GX004"),
        productWithSerialNumber(0x05AC, 0xFFFF, "GX005"),
        product(0x0D8C, 0x000C),
        product(0x05AC, 0x9227),
        product(0x05AC, 0x1107),
        product(0x041E, 0x30D3),
        product(0x0D8C, 0x0008),
    };
    Peribus::allowedDevices = {
        {{HIDDeviceVendorIDKey, vendorOfPads}},
        {{HIDDeviceManufacturerKey, CorvaneManufacturer}},
        usage(0x01, 0x06), // keyboards
        usage(0x01, 0x07), // keypads
    };
}

QString problemOfDevice(const VXHIDDevice &device)
{
    const QString problem = device.problem();
    const bool isKeypad = device.matchesCriteria(usage(0x01, 0x07)) && device.vendorID() != vendorOfPads;
    if (problem.isEmpty() || !(isKeypad || device.matchesCriteria(usage(0x01, 0x06))))
        return problem;
    return DeviceProgramming::current && DeviceProgramming::current->usesDevice(device) ? problem : QString();
}

QStringList problemsOfUsedDevices()
{
    QStringList problems;
    for (const auto &device : Peribus::sharedManager().devices())
        if (const QString problem = problemOfDevice(*device); !problem.isEmpty())
            problems << problem;
    return problems;
}

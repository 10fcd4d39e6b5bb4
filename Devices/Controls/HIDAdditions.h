#pragma once

#include "Peribus/VXHIDDevice.h"

/// What the program knows of devices and elements beyond what the device framework does.

inline constexpr auto CorvaneManufacturer = "Halvex";

/// Whether it is a virtual device of the user's programming. These are told apart by their serial numbers.
bool isCorvaneVirtualDevice(const HIDDevice &device);
/// The fields that say of which kind it is. The user can give a virtual device another vendor and product,
/// and it stays the same device.
quint32 kindFieldsOf(const HIDDevice &device);
/// Whether the device is of the other's kind.
bool isOfKindOf(const HIDDevice &device, const HIDDevice &other);
/// Whether it is a virtual device, but none of the programming's: another program's, or one that is going.
bool isOrphanedDevice(const HIDDevice &device);

/// The class of the block that stands for such an element; null when there is none.
QString standardClass(const HIDElement &element);

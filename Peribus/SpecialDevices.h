#pragma once

#include "Peribus/VXHIDDevice.h"

/// Pads, keypads and mice with lights and settings that their report descriptors don't tell of. These are
/// written with `VXHIDDevice::setValueEvent` like any other control, under cookies that are the same on every
/// machine.

struct SpecialControl {
    /// What its value is.
    enum Kind { Light, Choice, Number, Color };

    Kind kind;
    HIDElementFields fields;
};

/// Those that users may be offered. None for most devices.
std::vector<SpecialControl> specialControlsOf(const HIDDeviceFields &device);
bool hasSpecialControl(const HIDDeviceFields &device, quint32 cookie);
/// Whether it turns on or off many lights that the device also has one by one.
bool isLightOfOthers(const HIDDeviceFields &device, quint32 cookie);

/// Null when the device is none of these.
std::shared_ptr<VXHIDDevice> makeSpecialDevice(const std::shared_ptr<Platform::HIDInterface> &hid);

#pragma once

#include "Peribus/HIDAttributes.h"

struct DriverMaps;

/// What devices need of the programming, which stands on them and which they therefore can't know.
class DeviceProgramming
{
public:
    virtual ~DeviceProgramming() = default;

    /// The user's programming; null in programs without any.
    static inline DeviceProgramming *current = nullptr;

    struct Event {
        const HIDDevice *device;
        const HIDElement *control;
    };
    /// The one that is being handled, up to the end of its pass; both null when there is none.
    static inline Event currentEvent{};

    /// An event has reached all its handlers: lets what it changed travel through the blocks.
    virtual void eventWasHandled() = 0;
    /// The record of its virtual device with that serial number; null when it has none.
    virtual std::shared_ptr<HIDDeviceAttributes> virtualDeviceWithSerialNumber(const QString &) const
    {
        return nullptr;
    }
    /// Whether it has blocks for controls of such a device.
    virtual bool usesDevice(const HIDDevice &) const { return false; }
    /// Adds what its driver configurations want of the device.
    virtual void collectDriverProperties(DriverMaps &, const HIDDevice &) const {}
};

#pragma once

#include "Devices/Controls/HIDElementIdentity.h"
#include "Platform/Notifications.h"
#include "Platform/Timer.h"

class DeviceOutputElement;
class VXHIDDevice;

/// Which state the lights of each device have, and by whose word.
///
/// A light is a level, so its device shows it again whenever it comes. The last word for a light holds, but
/// that of a block that is ON before those of others.
class DeviceLights
{
public:
    static DeviceLights &shared();

    /// The block gives its light a value, or with a cookie another light of the device.
    void set(const DeviceOutputElement &block, qint32 value, quint32 otherCookie);
    /// The block has no say any more.
    void forget(const DeviceOutputElement &block);
    /// Nothing runs the programming any more. Returns when the devices are dark, or don't answer.
    void putOut();

private:
    struct Word;
    struct Device;

    DeviceLights();
    Device &deviceOf(const std::shared_ptr<HIDDeviceAttributes> &record);
    void followDevices();
    void followSession();

    std::vector<Device> devices_;
    Platform::Timer othersHaveLeft_;
    Platform::Observations observations_;
};

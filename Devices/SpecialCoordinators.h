#pragma once

#include "Devices/USBDeviceCoordinator.h"

/// Coordinators for devices whose events need more than being handed on.

/// For pads that work only with all their inputs enabled.
class LeopardDeviceCoordinator : public USBDeviceCoordinator, public HIDEventHandler
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    using USBDeviceCoordinator::USBDeviceCoordinator;
    static bool serves(const HIDDevice &device);

    HIDRegistration addElementNotification(const std::shared_ptr<HIDEventHandler> &handler,
                                           quint32 cookie) override;
    void handleEvent(const HIDValueEvent &, VXHIDElement *) override {}
};

/// For a device with a left and a right half, which report through the same elements in turn. Its device type
/// gives the controls of each half type IDs of their own.
class DeviceCoordinator_0925_1234 : public DeviceCoordinator
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    explicit DeviceCoordinator_0925_1234(const std::shared_ptr<VXHIDDevice> &device);
    static bool serves(const HIDDevice &device)
    {
        return device.vendorID() == 0x0925 && device.productID() == 0x1234;
    }

    HIDRegistration addElementNotification(const std::shared_ptr<HIDEventHandler> &handler,
                                           quint32 cookie) override;
    QString description() const override;

protected:
    void processOneEvent(const HIDValueEvent &event) override;

private:
    enum Half { Left, Right };
    struct HandlerOfHalf;
    static std::optional<Half> halfOf(const HIDEventHandler *handler);

    Half activeHalf_ = Left;
};

/// For our own virtual tablets, which can have a driver configuration as mice can.
class VirtualDeviceCoordinator : public USBDeviceCoordinator
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    using USBDeviceCoordinator::USBDeviceCoordinator;
    static bool serves(const HIDDevice &device);

    QString description() const override;
};

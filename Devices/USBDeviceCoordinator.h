#pragma once

#include "Devices/DeviceCoordinator.h"
#include "Output/Driver/GXUSBDevicesInterface.h"
#include "Platform/Notifications.h"

/// From the record of a device whose driver configuration changed, with its "MatchIndex" and, when that was
/// the change, the "PreviousMatchIndex".
extern const Platform::NotificationName ControllerPageChanged;
/// From the device.
extern const Platform::NotificationName DeviceCoordinatorAddedUserClientInterface;

/// For the devices that can have a driver configuration: keyboards, keypads, system and consumer controls,
/// and mice. Only our own virtual devices are in our driver; for those it keeps the driver's maps as the
/// programming wants them.
class USBDeviceCoordinator : public DeviceCoordinator
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    using DeviceCoordinator::DeviceCoordinator;
    static bool serves(const HIDDevice &device);

    void initUserClientInterface() override;
    UserClientInterface *userClientInterface() const override { return interface_.get(); }
    bool hasConfigurableDriverProperties() const override;
    qint32 pointerResolution() const { return pointerResolution_; }
    void detach() override;

    QString description() const override;

protected:
    /// Sends what the programming wants of the device, now and after each change of that.
    void followConfigurations();
    virtual void updateDriverProperties(const DriverMaps &maps) { interface_->setMaps(maps); }

private:
    void initDriverProperties();

    std::unique_ptr<GXUSBDevicesInterface> interface_;
    qint32 pointerResolution_ = 0;
    Platform::Observations configurationObservations_;
};

/// For the gaming mouse that has a configuration page of its own. The mouse keeps what was written to it.
class USBDeviceCoordinator_BlizzardMouse : public USBDeviceCoordinator
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    using USBDeviceCoordinator::USBDeviceCoordinator;
    static bool serves(const HIDDevice &device)
    {
        return device.vendorID() == 4152 && device.productID() == 1911;
    }

    void initUserClientInterface() override { followConfigurations(); }

protected:
    void updateDriverProperties(const DriverMaps &maps) override;
};

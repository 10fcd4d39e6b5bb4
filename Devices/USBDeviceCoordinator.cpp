#include "Devices/USBDeviceCoordinator.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/DeviceProgramming.h"
#include "Peribus/HIDAttributes.h"
#include "Platform/TextFormat.h"

using namespace Platform;

const NotificationName ControllerPageChanged{"ControllerPageChanged"};
const NotificationName DeviceCoordinatorAddedUserClientInterface{"DeviceCoordinatorAddedUserClientInterface"};

const Class USBDeviceCoordinator::classObject{"USBDeviceCoordinator", &DeviceCoordinator::classObject};
const Class USBDeviceCoordinator_BlizzardMouse::classObject{"USBDeviceCoordinator_BlizzardMouse",
                                                            &USBDeviceCoordinator::classObject};

bool USBDeviceCoordinator::serves(const HIDDevice &device)
{
    const quint32 usage = device.usage();
    if (device.usagePage() == 0x01)
        return usage == 0x02 || usage == 0x06 || usage == 0x07 || usage == 0x80;
    return device.usagePage() == 0x0C && usage == 0x01;
}

QString USBDeviceCoordinator::description() const
{
    return formatted("USBDeviceCoordinator: %@", DeviceCoordinator::description());
}

bool USBDeviceCoordinator::hasConfigurableDriverProperties() const
{
    if (device()->usagePage() == 0x01 && device()->usage() == 0x02)
        return true;
    return !isCorvaneVirtualDevice(*device()) && DeviceCoordinator::hasConfigurableDriverProperties();
}

void USBDeviceCoordinator::initUserClientInterface()
{
    if (interface_ || !isCorvaneVirtualDevice(*device()))
        return;
    interface_ = GXUSBDevicesInterface::interfaceForSerialNumber(device()->serialNumber());
    if (!interface_)
        return;
    interface_->start();
    pointerResolution_ = interface_->pointerResolution();
    // Virtual devices are told apart by their serial numbers, never by an index.
    configurationObservations_.observe(ControllerPageChanged, [this](const Notification &change) {
        const auto *configured = as<HIDDeviceAttributes>(change.sender);
        if (configured && device()->matches(*configured, HIDDevice::Kind | HIDDevice::SerialNumber))
            initDriverProperties();
    });
    initDriverProperties();
    post(DeviceCoordinatorAddedUserClientInterface, device().get());
}

void USBDeviceCoordinator::initDriverProperties()
{
    DriverMaps maps;
    if (DeviceProgramming::current)
        DeviceProgramming::current->collectDriverProperties(maps, *device());
    interface_->setMaps(maps);
}

void USBDeviceCoordinator::detach()
{
    DeviceCoordinator::detach();
    configurationObservations_.clear();
    if (const auto interface = std::move(interface_)) {
        interface->restoreDefaultMaps();
        interface->stop();
    }
}

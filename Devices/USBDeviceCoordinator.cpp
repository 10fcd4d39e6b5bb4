#include "Devices/USBDeviceCoordinator.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/DeviceProgramming.h"
#include "Peribus/HIDAttributes.h"
#include "Platform/Log.h"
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
    followConfigurations();
    post(DeviceCoordinatorAddedUserClientInterface, device().get());
}

void USBDeviceCoordinator::followConfigurations()
{
    // Virtual devices are told apart by their serial numbers; indexes are left to the pages.
    const quint32 fields =
        kindFieldsOf(*device()) | (isCorvaneVirtualDevice(*device()) ? HIDDevice::SerialNumber : 0u);
    configurationObservations_.clear();
    configurationObservations_.observe(ControllerPageChanged, [this, fields](const Notification &change) {
        const auto *configured = as<HIDDeviceAttributes>(change.sender);
        if (configured && device()->matches(*configured, fields))
            initDriverProperties();
    });
    initDriverProperties();
}

void USBDeviceCoordinator::initDriverProperties()
{
    DriverMaps maps;
    if (DeviceProgramming::current)
        DeviceProgramming::current->collectDriverProperties(maps, *device());
    updateDriverProperties(maps);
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

void USBDeviceCoordinator_BlizzardMouse::updateDriverProperties(const DriverMaps &maps)
{
    const auto write = [writer = device()->writer(), settings = maps.features,
                        product = device()->product()] {
        for (const auto &[cookie, value] : settings.asKeyValueRange()) {
            HIDValueEvent event{{.cookie = cookie}};
            if (writer->getValueEvent(event) && event.integer == value)
                continue;
            event.integer = value;
            if (!writer->setValueEvent(event))
                logLine(formatted("setting %u of %@ could not be written", cookie, product));
        }
    };
    device()->hidDevice()->tasks().add(write);
}

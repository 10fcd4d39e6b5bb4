#include "Devices/SpecialCoordinators.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Controls/HIDElementValue.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"

using namespace Platform;

namespace
{

/// A registration that also keeps something else, which is let go after it.
HIDRegistration together(HIDRegistration registration, std::shared_ptr<void> other)
{
    struct Both {
        std::shared_ptr<void> other;
        HIDRegistration registration;
    };
    return registration ? std::make_shared<Both>(Both{std::move(other), std::move(registration)}) : nullptr;
}

} // namespace

const Class LeopardDeviceCoordinator::classObject{"LeopardDeviceCoordinator",
                                                  &USBDeviceCoordinator::classObject};

bool LeopardDeviceCoordinator::serves(const HIDDevice &device)
{
    const auto type = KnownDevicesController::sharedController().deviceTypeForDevice(device);
    return device.vendorID() == vendorOfPads || (type && type->coordinatorClass == classObject.name);
}

HIDRegistration
LeopardDeviceCoordinator::addElementNotification(const std::shared_ptr<HIDEventHandler> &handler,
                                                 quint32 cookie)
{
    HIDRegistration allInputs =
        addDeviceNotification(std::static_pointer_cast<LeopardDeviceCoordinator>(shared_from_this()));
    return together(DeviceCoordinator::addElementNotification(handler, cookie), std::move(allInputs));
}

const Class DeviceCoordinator_0925_1234::classObject{"DeviceCoordinator_0925_1234",
                                                     &DeviceCoordinator::classObject};

/// Only its coordinator calls it, so that is there then.
struct DeviceCoordinator_0925_1234::HandlerOfHalf : HIDEventHandler {
    HandlerOfHalf(const std::shared_ptr<HIDEventHandler> &ownHandler, Half ownHalf, const Half &active)
        : handler(ownHandler), half(ownHalf), activeHalf(active)
    {
    }

    void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override
    {
        if (const auto own = handler.lock(); own && half == activeHalf)
            own->handleEvent(event, element);
    }

    const std::weak_ptr<HIDEventHandler> handler;
    const Half half;
    const Half &activeHalf;
};

DeviceCoordinator_0925_1234::DeviceCoordinator_0925_1234(const std::shared_ptr<VXHIDDevice> &device)
    : DeviceCoordinator(device)
{
    device->elements(); // until they are built its highest cookie is 0, and no handler would be taken
}

/// Nothing for a handler of both.
std::optional<DeviceCoordinator_0925_1234::Half>
DeviceCoordinator_0925_1234::halfOf(const HIDEventHandler *handler)
{
    const auto *value = dynamic_cast<const HIDElementValue *>(handler);
    switch (value ? value->elementType().typeID / 1000 : 0) {
    case -1:
        return Left;
    case -2:
        return Right;
    default:
        return {};
    }
}

HIDRegistration
DeviceCoordinator_0925_1234::addElementNotification(const std::shared_ptr<HIDEventHandler> &handler,
                                                    quint32 cookie)
{
    if (cookie > device()->maxCookie())
        return nullptr;
    const auto half = halfOf(handler.get());
    if (!half)
        return DeviceCoordinator::addElementNotification(handler, cookie);
    const auto ofHalf = std::make_shared<HandlerOfHalf>(handler, *half, activeHalf_);
    return together(DeviceCoordinator::addElementNotification(ofHalf, cookie), ofHalf);
}

void DeviceCoordinator_0925_1234::processOneEvent(const HIDValueEvent &event)
{
    constexpr quint32 switchCookie = 3;
    if (event.cookie == switchCookie && (event.integer == 0 || event.integer == -1))
        activeHalf_ = event.integer ? Right : Left;
    DeviceCoordinator::processOneEvent(event);
}

QString DeviceCoordinator_0925_1234::description() const
{
    return "DeviceCoordinator_0925_1234: " + DeviceCoordinator::description();
}

const Class VirtualDeviceCoordinator::classObject{"VirtualDeviceCoordinator",
                                                  &USBDeviceCoordinator::classObject};

bool VirtualDeviceCoordinator::serves(const HIDDevice &device)
{
    return isCorvaneVirtualDevice(device) && device.usagePage() == 0x0D && device.usage() == 0x01;
}

QString VirtualDeviceCoordinator::description() const
{
    return "VirtualDeviceCoordinator: " + USBDeviceCoordinator::description();
}

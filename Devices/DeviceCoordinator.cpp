#include "Devices/DeviceCoordinator.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/DeviceProgramming.h"
#include "Devices/SpecialCoordinators.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/USBDeviceCoordinator.h"
#include "Peribus/Peribus.h"
#include "Platform/Log.h"

#include <algorithm>

using namespace Platform;

namespace
{

/// Cookies come from files too. A device may have more controls than this, but then it says so.
constexpr quint32 highestCookie = 4000;

/// Never destroyed: registrations may end last.
HIDEventHandlers &handlersOfAllDevices = *new HIDEventHandlers;

} // namespace

const Class DeviceCoordinator::classObject{"DeviceCoordinator", &Object::classObject};

std::shared_ptr<DeviceCoordinator>
DeviceCoordinator::deviceCoordinatorWithDevice(const std::shared_ptr<VXHIDDevice> &device)
{
    if (!device)
        return nullptr;
    KnownDevicesController &knownDevices = KnownDevicesController::sharedController();
    const auto deviceType = knownDevices.deviceTypeForDevice(*device);
    // A virtual device may have other controls each time it comes, and a pad may be known wrongly.
    const bool isUnknown = !deviceType || deviceType->maxCookie() == 0 || isCorvaneVirtualDevice(*device) ||
                           device->padInterface() == PadInterface::Keys;
    if (isUnknown)
        device->elements();
    if (isUnknown || Peribus::createElements)
        knownDevices.updateDeviceType(*device);
    if (LeopardDeviceCoordinator::serves(*device))
        return std::make_shared<LeopardDeviceCoordinator>(device);
    if (DeviceCoordinator_0925_1234::serves(*device))
        return std::make_shared<DeviceCoordinator_0925_1234>(device);
    if (USBDeviceCoordinator_BlizzardMouse::serves(*device))
        return std::make_shared<USBDeviceCoordinator_BlizzardMouse>(device);
    if (USBDeviceCoordinator::serves(*device))
        return std::make_shared<USBDeviceCoordinator>(device);
    if (VirtualDeviceCoordinator::serves(*device))
        return std::make_shared<VirtualDeviceCoordinator>(device);
    return std::make_shared<DeviceCoordinator>(device);
}

bool DeviceCoordinator::hasConfigurableDriverProperties() const
{
    const auto deviceType = KnownDevicesController::sharedController().deviceTypeForDevice(*device_);
    return deviceType && std::ranges::any_of(deviceType->standardElementTypes(), [](const auto &control) {
               return control->className() == "ButtonElement" && !control->hidden && !control->spurious &&
                      !control->doubtful;
           });
}

QString DeviceCoordinator::description() const
{
    return formatted("DeviceCoordinator: Device:{%@} Availability:%ld %@", device_->description(),
                     int(device_->availability()), Object::description());
}

// Events

void DeviceCoordinator::processEvents()
{
    // A handler may run a loop of its own, as a dialog does. What comes meanwhile waits for the event that is
    // being handled, so that no handler hears of a release before the press.
    if (isProcessing_)
        return;
    isProcessing_ = true;
    for (HIDValueEvent event; device_->getEvent(event);)
        processOneEvent(event);
    isProcessing_ = false;
}

void DeviceCoordinator::processOneEvent(const HIDValueEvent &event)
{
    VXHIDElement *element = device_->elementWithCookie(event.cookie);
    const auto outer = std::exchange(DeviceProgramming::currentEvent, {device_.get(), element});
    if (event.cookie < elementHandlers_.size())
        elementHandlers_[event.cookie].deliver(event, element);
    // How a control stood from the start is for its live values only: nobody has done anything.
    if (!event.isInitial) {
        deviceHandlers_.deliver(event, element);
        handlersOfAllDevices.deliver(event, element);
        if (DeviceProgramming::current)
            DeviceProgramming::current->eventWasHandled();
    }
    DeviceProgramming::currentEvent = outer;
}

// Running the device

std::weak_ptr<DeviceCoordinator> DeviceCoordinator::weakSelf()
{
    return std::static_pointer_cast<DeviceCoordinator>(shared_from_this());
}

void DeviceCoordinator::listen()
{
    if (device_->isRunning())
        return;
    device_->setEventCallback([self = weakSelf()](VXHIDDevice &) {
        if (const auto coordinator = self.lock())
            coordinator->processEvents();
    });
    device_->start();
}

void DeviceCoordinator::enableInputs()
{
    for (const auto type : {HIDElementType::Misc, HIDElementType::Button, HIDElementType::Axis})
        device_->enableElementsOfType(type);
}

void DeviceCoordinator::stopDevice()
{
    device_->disableAllElements();
    device_->stop();
    device_->cancelEventCallback();
}

void DeviceCoordinator::detach()
{
    if (isAvailable())
        stopDevice();
    attached_ = false;
}

// Handlers

HIDRegistration DeviceCoordinator::addElementNotification(const std::shared_ptr<HIDEventHandler> &handler,
                                                          quint32 cookie)
{
    if (!handler || !cookie || !isAvailable())
        return nullptr;
    if (cookie > std::max(highestCookie, device_->maxCookie())) {
        logFailed("(NSUInteger)inCookie <= 4000");
        return nullptr;
    }
    if (cookie >= elementHandlers_.size())
        elementHandlers_.resize(cookie + 1);
    if (elementHandlers_[cookie].isEmpty()) {
        listen();
        device_->enableElementWithCookie(cookie);
    }
    return elementHandlers_[cookie].add(handler, [self = weakSelf(), cookie] {
        if (const auto coordinator = self.lock())
            coordinator->elementHandlerEnded(cookie);
    });
}

void DeviceCoordinator::elementHandlerEnded(quint32 cookie)
{
    elementHandlers_[cookie].removeEnded();
    if (!isAvailable() || !elementHandlers_[cookie].isEmpty() || !deviceHandlers_.isEmpty())
        return;
    device_->disableElementWithCookie(cookie);
    if (std::ranges::all_of(elementHandlers_, &HIDEventHandlers::isEmpty))
        stopDevice();
}

/// When the last of these ends, the device goes on with all its inputs.
HIDRegistration DeviceCoordinator::addDeviceNotification(const std::shared_ptr<HIDEventHandler> &handler)
{
    if (!handler || !isAvailable())
        return nullptr;
    listen();
    if (deviceHandlers_.isEmpty())
        enableInputs();
    return deviceHandlers_.add(handler, [self = weakSelf()] {
        if (const auto coordinator = self.lock())
            coordinator->deviceHandlers_.removeEnded();
    });
}

HIDRegistration DeviceCoordinator::addHIDNotification(const std::shared_ptr<HIDEventHandler> &handler)
{
    return handler ? handlersOfAllDevices.add(handler, [] { handlersOfAllDevices.removeEnded(); }) : nullptr;
}

// Elements

std::shared_ptr<VXHIDElement> DeviceCoordinator::findElementWithElement(const HIDElement &element) const
{
    quint32 fields = HIDElement::Cookie;
    if (element.usagePage() && element.usage())
        fields = HIDElement::UsagePage | HIDElement::Usage;
    else if (!element.cookie())
        return nullptr;
    if (element.type() != HIDElementType(0))
        fields |= HIDElement::Type;
    const ElementOwning::Elements matching = device_->elementsMatching(element, fields);
    const auto same = std::ranges::find(matching, element.cookie(), &VXHIDElement::cookie);
    if (same != matching.end())
        return *same;
    return matching.empty() ? nullptr : matching.front();
}

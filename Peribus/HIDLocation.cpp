#include "Peribus/HIDLocation.h"

#include <algorithm>

using namespace Platform;

const Class HIDLocation::classObject{"HIDLocation", &Object::classObject};

void HIDLocation::addDevice(const std::shared_ptr<VXHIDDevice> &device)
{
    if (!containsDevice(device))
        devices_.push_back(device);
}

bool HIDLocation::containsDevice(const std::shared_ptr<VXHIDDevice> &device) const
{
    return std::ranges::count(devices_, device);
}

ElementOwning::Elements HIDLocation::elements()
{
    Elements all;
    for (const auto &device : devices_)
        std::ranges::copy(device->elements(), std::back_inserter(all));
    return all;
}

void HIDLocation::startDevices()
{
    for (const auto &device : devices_)
        device->start();
}

void HIDLocation::stopDevices()
{
    for (const auto &device : devices_)
        device->stop();
}

void HIDLocation::enableElementWithCookie(quint32 cookie)
{
    for (const auto &device : devices_)
        device->enableElementWithCookie(cookie);
}

void HIDLocation::disableElementWithCookie(quint32 cookie)
{
    for (const auto &device : devices_)
        device->disableElementWithCookie(cookie);
}

void HIDLocation::setDeviceEventCallback(const VXHIDDevice::EventCallback &callback)
{
    for (const auto &device : devices_)
        device->setEventCallback(callback);
}

void HIDLocation::cancelDeviceEventCallback()
{
    for (const auto &device : devices_)
        device->cancelEventCallback();
}

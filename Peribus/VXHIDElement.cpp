#include "Peribus/VXHIDElement.h"

#include "Peribus/VXHIDDevice.h"

using namespace Platform;

const Class VXHIDElement::classObject{"VXHIDElement", &Object::classObject};

VXHIDElement::VXHIDElement(const HIDElementInfo &info, const std::shared_ptr<VXHIDDevice> &device)
    : HIDElement({info, HIDNameFinder::sharedNameFinder().nameForUsagePage(info.usagePage, info.usage)}),
      device_(device)
{
}

std::shared_ptr<HIDDevice> VXHIDElement::device() const { return device_.lock(); }

std::shared_ptr<HIDElementAttributes> VXHIDElement::attributes() const
{
    const auto device = device_.lock();
    return std::make_shared<HIDElementAttributes>(fields_, device ? device->attributes() : nullptr);
}

void VXHIDElement::enable()
{
    if (const auto device = device_.lock())
        device->enableElementWithCookie(cookie());
}

void VXHIDElement::disable()
{
    if (const auto device = device_.lock())
        device->disableElementWithCookie(cookie());
}

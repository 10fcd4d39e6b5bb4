#pragma once

#include "Peribus/HIDAttributes.h"
#include "Peribus/UserInfo.h"

class VXHIDDevice;

/// An element of an attached device.
class VXHIDElement : public Platform::Object, public HIDElement, public UserInfo
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    VXHIDElement(const Platform::HIDElementInfo &info, const std::shared_ptr<VXHIDDevice> &device);

    std::shared_ptr<HIDDevice> device() const override;
    /// With the record of its device.
    std::shared_ptr<HIDElementAttributes> attributes() const;

    bool wrapping() const { return fields_.wrapping; }
    bool nonLinear() const { return fields_.nonLinear; }
    bool preferredState() const { return fields_.preferredState; }
    bool nullState() const { return fields_.nullState; }

    /// From now on the device delivers its values.
    void enable();
    void disable();

private:
    std::weak_ptr<VXHIDDevice> device_;
};

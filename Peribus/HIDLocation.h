#pragma once

#include "Peribus/VXHIDDevice.h"

/// One physical unit: the devices that its interfaces make, and those that it holds behind a hub of its own.
/// What is asked of it is asked of each of them in turn.
class HIDLocation : public Platform::Object, public ElementOwning
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    using Devices = std::vector<std::shared_ptr<VXHIDDevice>>;

    /// For the unit of that device, which is not in it yet.
    explicit HIDLocation(const HIDDevice &device)
        : locationID_(device.locationID()), manufacturer_(device.manufacturer()), product_(device.product())
    {
    }

    quint32 locationID() const { return locationID_; }
    const QString &manufacturer() const { return manufacturer_; }
    const QString &product() const { return product_; }

    void addDevice(const std::shared_ptr<VXHIDDevice> &device);
    void removeDevice(const std::shared_ptr<VXHIDDevice> &device) { std::erase(devices_, device); }
    bool containsDevice(const std::shared_ptr<VXHIDDevice> &device) const;
    size_t numberOfDevices() const { return devices_.size(); }
    const Devices &devices() const { return devices_; }

    Elements elements() override;

    void startDevices();
    void stopDevices();
    void enableElementWithCookie(quint32 cookie);
    void disableElementWithCookie(quint32 cookie);
    /// The callback is told which device has events.
    void setDeviceEventCallback(const VXHIDDevice::EventCallback &callback);
    void cancelDeviceEventCallback();

private:
    const quint32 locationID_;
    const QString manufacturer_;
    const QString product_;
    Devices devices_;
};

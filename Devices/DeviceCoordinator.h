#pragma once

#include "Devices/HIDEventHandler.h"

class UserClientInterface;

/// Takes the events of one attached device and hands each to whoever asked for it: the handlers of the
/// control, then those of the device, then those of all devices. Each event ends in a pass of the
/// programming.
///
/// Once detached it leaves the device alone, which may have another coordinator by then.
class DeviceCoordinator : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    /// In the class that knows the device best, with the device type brought up to date.
    static std::shared_ptr<DeviceCoordinator>
    deviceCoordinatorWithDevice(const std::shared_ptr<VXHIDDevice> &device);
    explicit DeviceCoordinator(std::shared_ptr<VXHIDDevice> device) : device_(std::move(device)) {}

    const std::shared_ptr<VXHIDDevice> &device() const { return device_; }
    /// Whether the device is attached and no other program holds it.
    bool isAvailable() const { return attached_ && device_->availability() == VXHIDDevice::Open; }

    /// Stops the device for good.
    virtual void detach();

    /// Connects to the driver that applies the device's configurations, if it has one.
    virtual void initUserClientInterface() {}
    virtual UserClientInterface *userClientInterface() const { return nullptr; }
    /// Whether it has controls that a driver configuration could change.
    virtual bool hasConfigurableDriverProperties() const;

    /// The device runs while there are handlers, with those inputs that they want.
    virtual HIDRegistration addElementNotification(const std::shared_ptr<HIDEventHandler> &handler,
                                                   quint32 cookie);
    HIDRegistration addDeviceNotification(const std::shared_ptr<HIDEventHandler> &handler);
    /// For the events of every device.
    static HIDRegistration addHIDNotification(const std::shared_ptr<HIDEventHandler> &handler);

    /// The element of this device that a record, perhaps of another unit or release of the device, means.
    /// Null when there is none.
    std::shared_ptr<VXHIDElement> findElementWithElement(const HIDElement &element) const;

    QString description() const override;

protected:
    virtual void processOneEvent(const HIDValueEvent &event);

private:
    std::weak_ptr<DeviceCoordinator> weakSelf();
    void processEvents();
    void listen();
    void stopDevice();
    void enableInputs();
    void elementHandlerEnded(quint32 cookie);

    const std::shared_ptr<VXHIDDevice> device_;
    std::vector<HIDEventHandlers> elementHandlers_; ///< by cookie
    HIDEventHandlers deviceHandlers_;
    bool attached_ = true;
    bool isProcessing_ = false;
};

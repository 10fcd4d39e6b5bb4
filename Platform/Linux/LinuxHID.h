#pragma once

#include "Platform/HID/HIDPresence.h"
#include "Platform/Notifications.h"

#include <libudev.h>

class QSocketNotifier;

namespace Platform
{

/// HID devices as the kernel gives them: each `hidraw` node is a device.
class LinuxHIDSystem : public HIDPresence
{
public:
    explicit LinuxHIDSystem(MainLoop &mainLoop);
    ~LinuxHIDSystem() override;

    void watch(Handler attached, Handler removed) override;
    std::unique_ptr<PublishedHID> publish(const HIDModel &model) override;
    QStringList problems() const override;
    /// The names of those that the user has no rights to.
    QStringList refusedPads() const;

private:
    struct Unref {
        void operator()(udev *context) const { udev_unref(context); }
        void operator()(udev_monitor *monitor) const { udev_monitor_unref(monitor); }
        void operator()(udev_enumerate *search) const { udev_enumerate_unref(search); }
        void operator()(udev_device *device) const { udev_device_unref(device); }
    };
    template <class T>
    using Owned = std::unique_ptr<T, Unref>;

    void startMonitor();
    void findDevices();
    void handleChange();
    void addDevice(udev_device *device);
    std::shared_ptr<HIDInterface> deviceWithNode(const char *node) const;
    void replaceIfAllowed(const std::shared_ptr<HIDInterface> &device);

    Owned<udev> udev_;
    Owned<udev_monitor> monitor_;
    std::unique_ptr<QSocketNotifier> notifier_;
    Observations observations_;
    bool uhidWasRefused_ = false;
};

/// What the user is told of a device whose node gave that `errno`.
QString adviceForDeviceNode(const QString &product, const QString &node, int error, bool isKeyboard = false);

} // namespace Platform

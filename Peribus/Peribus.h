#pragma once

#include "Peribus/HIDLocation.h"

#include "Platform/Notifications.h"

/// The manager of all attached devices. It finds them, numbers identical ones, groups them by physical unit,
/// and announces what comes and goes.
class Peribus : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    // Set by the program before the manager is first asked for.

    /// Whether a device's elements are built when it is attached, or when somebody first asks for them.
    static bool createElements;
    /// Criteria of the only devices to be used, when there are any, and of devices not to be used.
    static std::vector<QVariantMap> allowedDevices;
    static std::vector<QVariantMap> disallowedDevices;
    /// Devices of this maker, our own, are no twins of other devices.
    static QString virtualManufacturer;

    /// Starts looking for devices with the first call, and does so until the process ends.
    static Peribus &sharedManager();
    /// Calls back once the devices that were there at the start have been added.
    void whenStarted(std::function<void()> call);

    using Devices = std::vector<std::shared_ptr<VXHIDDevice>>;
    using Locations = std::vector<std::shared_ptr<HIDLocation>>;

    /// Those that were announced as added, in that order.
    const Devices &devices() const { return devices_; }
    const Locations &locations() const { return locations_; }

    Devices devicesWithCriteria(const QVariantMap &criteria) const;
    /// By primary usage.
    Devices devicesWithUsagePage(quint32 page, quint32 usage) const;
    Devices pointers() const { return devicesWithUsagePage(0x01, 0x01); }
    Devices mouses() const { return devicesWithUsagePage(0x01, 0x02); }
    Devices joysticks() const { return devicesWithUsagePage(0x01, 0x04); }
    Devices gamePads() const { return devicesWithUsagePage(0x01, 0x05); }
    Devices keyboards() const { return devicesWithUsagePage(0x01, 0x06); }
    Devices keypads() const { return devicesWithUsagePage(0x01, 0x07); }
    Devices multiAxisControllers() const { return devicesWithUsagePage(0x01, 0x08); }
    Devices systemControls() const { return devicesWithUsagePage(0x01, 0x80); }

    /// The location that the device is in or would be in; a new one, which is not in the list, when it has
    /// none.
    std::shared_ptr<HIDLocation> locationForDevice(const VXHIDDevice &device) const;
    /// The location of the hub that this one is plugged into.
    static quint32 stripPortNumberFromLocationID(quint32 locationID);

    // What usages are called.
    static QString nameOfUsagePage(quint32 page) { return names().nameForUsagePage(page); }
    static QString nameOfUsagePage(quint32 page, quint32 usage)
    {
        return names().nameForUsagePage(page, usage);
    }
    static QString defaultUsageNameForUsagePage(quint32 page)
    {
        return names().defaultUsageNameForUsagePage(page);
    }
    static bool isDoubtfulUsagePage(quint32 page, quint32 usage)
    {
        return names().doubtfulFlagForUsagePage(page, usage);
    }
    static bool isSpuriousUsagePage(quint32 page, quint32 usage)
    {
        return names().spuriousFlagForUsagePage(page, usage);
    }
    static QString nameOfCollectionWithUsagePage(quint32 page, quint32 usage)
    {
        return names().nameOfCollectionWithUsagePage(page, usage);
    }

private:
    Peribus();

    static const HIDNameFinder &names() { return HIDNameFinder::sharedNameFinder(); }

    void hidDeviceAttached(const std::shared_ptr<Platform::HIDInterface> &hid);
    void finishDevice(const std::shared_ptr<VXHIDDevice> &device);
    void hidDeviceRemoved(const std::shared_ptr<Platform::HIDInterface> &hid);
    Devices clonesOfDevice(const VXHIDDevice &device) const;
    void endStartIfReady();

    struct PendingDevice {
        std::shared_ptr<VXHIDDevice> device;
        bool isStartupDevice;
    };

    Devices devices_;
    std::vector<PendingDevice> pendingDevices_; ///< announced as coming, not yet as added
    Locations locations_;
    bool isStartingUp_ = true;
    std::vector<std::function<void()>> callsAfterStart_;
};

/// From the manager, about a device that comes: its record, the device, and whether it was there when the
/// program started.
extern const Platform::NotificationName PeribusWillAddDeviceNotification;
/// The same without the record.
extern const Platform::NotificationName PeribusDidAddDeviceNotification;
/// From the device that goes.
extern const Platform::NotificationName PeribusWillRemoveDeviceNotification;
extern const Platform::NotificationName PeribusDidRemoveDeviceNotification;
/// From the manager, after each device that was added or removed.
extern const Platform::NotificationName PeribusDeviceListDidChangeNotification;
/// From a device that got another index.
extern const Platform::NotificationName HIDDeviceChangedNotification;

/// In the information of the notifications, beside `HIDDeviceAttributesKey`.
inline constexpr auto PeribusDeviceKey = "Device";
inline constexpr auto PeribusStartupDeviceKey = "StartupDevice";

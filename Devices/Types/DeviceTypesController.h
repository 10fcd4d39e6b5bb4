#pragma once

#include "Devices/Types/DeviceType.h"

/// The versions of one kind of device.
using DeviceTypeVersions = std::vector<std::shared_ptr<DeviceType>>;
/// Device types by the keys of their kinds.
using DeviceTypeSet = std::map<QString, DeviceTypeVersions>;

/// The device types that the user has. The program's own, with those that it learnt and was given, is the
/// `KnownDevicesController`.
class DeviceTypesController : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    /// Names a kind of device: "1523:1089:12:1". Virtual devices have their serial numbers in it; others can
    /// have their version: "1523:1089:12:1#0104".
    static QString keyStringForDevice(const HIDDevice &device, bool includingVersion = false);
    /// Whether it came with an older release and was wrong.
    static bool isObsoleteDeviceType(const DeviceType &type);

    const DeviceTypeSet &deviceTypes() const { return deviceTypes_; }

    /// The one of the device's version or, unless that is asked for, the newest. Null when there is none.
    std::shared_ptr<DeviceType> deviceTypeForDevice(const HIDDevice &device)
    {
        return deviceTypeForDevice(device, false, false);
    }
    virtual std::shared_ptr<DeviceType> deviceTypeForDevice(const HIDDevice &device, bool requireVersionMatch,
                                                            bool createNew);
    static std::shared_ptr<DeviceType>
    deviceTypeForDevice(const HIDDevice &device, const DeviceTypeSet &types, bool requireVersionMatch);

    // Each of these answers null when there is none.
    std::shared_ptr<ElementType> elementTypeForElement(const HIDElement &element);
    std::shared_ptr<ElementType> elementTypeForEvent(const HIDValueEvent &event, const HIDDevice &device);
    /// The control that a record of an element means: the one of its name, else of its usage, else of its
    /// cookie.
    std::shared_ptr<ElementType> bestElementTypeForElementAttributes(const HIDElementAttributes &attributes,
                                                                     bool allowNonStandard);

    /// To be called when a device was attached, or has changed.
    virtual void updateDeviceType(VXHIDDevice &device);
    /// Takes the place of the one of its version.
    virtual void useDeviceType(std::shared_ptr<DeviceType> type);
    /// Takes the place of all of its kind.
    void addDeviceType(const std::shared_ptr<DeviceType> &type);
    void removeDeviceType(std::shared_ptr<DeviceType> type);

    /// Whether the user is offered the device's settings.
    virtual bool canEditDeviceType(const DeviceType &type) const;
    DeviceTypeSet editableDeviceTypes() const;
    size_t deviceTypeCount() const { return editableDeviceTypes().size(); }
    /// The editable ones, as the list in the editor has them.
    std::vector<DeviceTypeVersions> deviceTypesByStandardName() const;

    /// Answers whether they differ from those that there are.
    bool changeDeviceTypesTo(const DeviceTypeSet &types);
    /// Undoable.
    virtual void doDeleteDeviceType(std::shared_ptr<DeviceType> type, bool all);

    QVariantMap dictRepresentation() const override;
    QString description() const override;

protected:
    static QVariantMap dictRepresentationOf(const DeviceTypeSet &types);

    DeviceTypeSet deviceTypes_;

private:
    static const Setting settings[];
    QVariant storedDeviceTypes() const { return QVariant::fromValue(deviceTypes_); }
    bool takeDeviceTypes(const QVariant &types);
    void doChangeVersions(const QString &key, const DeviceTypeVersions &versions);
};

/// From the device type that came into use, or from nobody when several changed.
extern const Platform::NotificationName DeviceTypesControllerTypeListChangedNotification;
/// From a device type that first has several devices.
extern const Platform::NotificationName DeviceTypesControllerDeviceTypeChangedNotification;
/// For each device type that came or went by an edit of the user's.
extern const Platform::NotificationName DeviceTypesControllerDidDeleteDeviceTypeNotification;
inline constexpr auto DeviceTypesControllerDeviceTypeKey = "DeviceTypesController_DeviceType";

#pragma once

#include "Devices/Types/DeviceTypesController.h"

#include <set>

/// All device types of the program, which it keeps in a file: beside those that the user has, those learnt
/// from attached devices, those that come with the program and those that were imported.
class KnownDevicesController : public DeviceTypesController
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    /// Read by the first call.
    static KnownDevicesController &sharedController();

    using DeviceTypesController::deviceTypeForDevice;
    std::shared_ptr<DeviceType> deviceTypeForDevice(const HIDDevice &device, bool requireVersionMatch,
                                                    bool createNew) override;
    /// As it was learnt from the device.
    std::shared_ptr<DeviceType> masterDeviceTypeForDevice(const HIDDevice &device) const;

    void updateDeviceType(VXHIDDevice &device) override;
    void useDeviceType(std::shared_ptr<DeviceType> type) override;
    bool canEditDeviceType(const DeviceType &type) const override;
    /// Explicitly means that the user asked for the types themselves, not for programming that came with
    /// them.
    void importDeviceTypes(const DeviceTypeVersions &types, bool explicitly);
    void doDeleteDeviceType(std::shared_ptr<DeviceType> type, bool all) override;
    /// For a virtual device that got another serial number.
    void duplicateVirtualMasterDeviceTypeWithSerialNumber(const QString &oldNumber, const QString &newNumber);

    /// What the user made of a virtual device's controls, for the device to take along. Empty when that is
    /// nothing.
    QVariantMap usersTypeOfVirtualDevice(const HIDDevice &device) const;
    /// Does nothing when the device has a type already.
    void giveTypeToVirtualDevice(QVariantMap dictionary, const HIDDevice &device);

    /// To be called after a user's change of a device type or its controls.
    void invalidate() { needsToBeWritten_ = isEdited_ = true; }
    /// Whether the user has changed something since it was written.
    bool isEdited() const { return isEdited_; }
    /// The same for all changes, also what was learnt from devices.
    bool needsToBeWritten() const { return needsToBeWritten_; }
    /// Answers whether all is in the file, or gives the problem with the path.
    bool writeToFileIfNeeded(QString *problem = nullptr);
    /// Reads the file anew.
    void rebuild();
    /// Once: where the file was kept because not all of it could be read; empty when that failed too.
    std::optional<QString> takeFileKeptAside() { return std::exchange(keptFile_, {}); }

    QVariantMap dictRepresentation() const override;
    QString description() const override;

private:
    void settingChanged(const Setting &) override { invalidate(); }
    bool buildDeviceTypesWithDictionary(const QVariantMap &dictionary);
    void refreshFromFactoryDeviceTypes();
    void learnPadAnew(DeviceType &known, VXHIDDevice &pad);

    DeviceTypeSet masterDeviceTypes_;
    DeviceTypeSet factoryDeviceTypes_;
    DeviceTypeSet importedDeviceTypes_;
    std::set<QString> explicitDeviceTypes_; ///< keys with versions
    std::optional<QString> keptFile_;
    bool needsToBeWritten_ = false;
    bool isEdited_ = false;
};

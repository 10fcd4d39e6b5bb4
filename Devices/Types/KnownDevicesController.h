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

    /// To be called after a change of a device type or its controls.
    void invalidate() { needsToBeWritten_ = true; }
    bool needsToBeWritten() const { return needsToBeWritten_; }
    /// Answers whether all is in the file.
    bool writeToFileIfNeeded();
    /// Reads the file anew.
    void rebuild();

    QVariantMap dictRepresentation() const override;
    QString description() const override;

private:
    void settingChanged(const Setting &) override { invalidate(); }
    bool buildDeviceTypesWithDictionary(const QVariantMap &dictionary);
    void refreshFromFactoryDeviceTypes();

    DeviceTypeSet masterDeviceTypes_;
    DeviceTypeSet factoryDeviceTypes_;
    DeviceTypeSet importedDeviceTypes_;
    std::set<QString> explicitDeviceTypes_; ///< keys with versions
    bool needsToBeWritten_ = false;
};

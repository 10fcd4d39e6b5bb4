#pragma once

#include "Programming/VirtualDevices/VirtualDevice.h"

/// Knows the virtual devices of the user's programming, takes them out of the driver while the engine rests,
/// and carries over those that older releases kept elsewhere.
class VirtualDeviceController : public Platform::Object
{
public:
    static VirtualDeviceController &sharedController();

    /// In the order in which they came.
    using Devices = std::vector<std::shared_ptr<VirtualDevice>>;
    Devices devices() const;
    void registerVirtualDevice(const std::shared_ptr<VirtualDevice> &device);
    void unregisterVirtualDevice(const VirtualDevice &device);

    // Each of these answers null when there is none.
    std::shared_ptr<VirtualDevice> virtualDeviceWithSerialNumber(const QString &serialNumber) const;
    /// Among those of its usage the one with its serial number, else one with its name: the first that runs,
    /// if any does.
    std::shared_ptr<VirtualDevice> bestVirtualDeviceForAttributes(const HIDDevice &attributes) const;

    bool hasRefusedDevices() const { return std::ranges::any_of(devices(), &VirtualDevice::wasRefused); }

    /// Takes all devices out of the driver. Whether they are enabled stays as it is.
    void suspend();
    void resume();
    bool isSuspended() const { return isSuspended_; }

    /// Reads the devices of older releases, which wait for the programming to be loaded.
    void buildDevices();
    void addLegacyDevicesToRootGroup();

private:
    VirtualDeviceController();
    /// The older copies of its devices can go.
    void programmingWasWritten();
    void masterDriverConnected();
    void stopOrphanedDevices() const;

    std::vector<std::weak_ptr<VirtualDevice>> devices_;
    bool isSuspended_ = false;

    Devices devicesFromLegacyFile_;
    enum class LegacyFile { Unused, PartlyRead, Read } legacyFile_ = LegacyFile::Unused;
    bool legacyDevicesWereAdded_ = false;
    Platform::Observations observations_;
};

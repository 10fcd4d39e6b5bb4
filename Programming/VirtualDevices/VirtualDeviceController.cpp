#include "Programming/VirtualDevices/VirtualDeviceController.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/ProductFolder.h"
#include "Basics/StartupStep.h"
#include "Devices/Controls/HIDAdditions.h"
#include "Output/Driver/MasterDriverInterface.h"
#include "Output/Driver/VirtualDeviceRecords.h"
#include "Peribus/Peribus.h"
#include "Platform/Driver.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Tree/RootGroup.h"

#include <QFile>

using namespace Platform;

static QString legacyFilePath() { return pathOfLegacyFile("Virtual Devices.plist"); }

/// Never destroyed, like the programming.
VirtualDeviceController &VirtualDeviceController::sharedController()
{
    static VirtualDeviceController &controller = *new VirtualDeviceController;
    return controller;
}

VirtualDeviceController::VirtualDeviceController()
{
    observations_.observe(MasterDriverInterfaceConnectedNotification, [this](const Notification &connected) {
        if (connected.sender == &MasterDriverInterface::sharedInterface())
            masterDriverConnected();
    });
    observations_.observe(DriverChangedNotification, [this](const Notification &) {
        for (const auto &device : devices())
            if (device->wasRefused())
                device->start();
    });
    observations_.observe(RootGroupWasWritten, [this](const Notification &) { programmingWasWritten(); });
}

// The list

VirtualDeviceController::Devices VirtualDeviceController::devices() const
{
    Devices all;
    for (const auto &each : devices_)
        if (auto device = each.lock())
            all.push_back(std::move(device));
    return all;
}

void VirtualDeviceController::registerVirtualDevice(const std::shared_ptr<VirtualDevice> &device)
{
    if (std::ranges::none_of(devices_, [&](const auto &each) { return each.lock() == device; }))
        devices_.push_back(device);
}

void VirtualDeviceController::unregisterVirtualDevice(const VirtualDevice &device)
{
    std::erase_if(devices_, [&](const auto &each) { return each.expired() || each.lock().get() == &device; });
}

std::shared_ptr<VirtualDevice>
VirtualDeviceController::virtualDeviceWithSerialNumber(const QString &serialNumber) const
{
    const Devices all = devices();
    const auto found = std::ranges::find(all, serialNumber, &VirtualDevice::serialNumber);
    return found == all.end() ? nullptr : *found;
}

std::shared_ptr<VirtualDevice>
VirtualDeviceController::bestVirtualDeviceForAttributes(const HIDDevice &attributes) const
{
    std::shared_ptr<VirtualDevice> namesake;
    for (const auto &device : devices()) {
        if (device->usagePage() != attributes.usagePage() || device->usage() != attributes.usage())
            continue;
        if (device->serialNumber() == attributes.serialNumber())
            return device;
        if (device->name() == attributes.product() &&
            (!namesake || (device->running() && !namesake->running())))
            namesake = device;
    }
    return namesake;
}

// The driver

/// A driver that was found anew has none of the devices.
void VirtualDeviceController::masterDriverConnected()
{
    for (const auto &device : devices()) {
        if (device->running())
            device->didStop();
        device->start();
    }
}

void VirtualDeviceController::suspend()
{
    isSuspended_ = true;
    for (const auto &device : devices())
        device->stop();
    stopOrphanedDevices();
}

void VirtualDeviceController::resume()
{
    isSuspended_ = false;
    for (const auto &device : devices())
        device->start();
}

void VirtualDeviceController::stopOrphanedDevices() const
{
    for (const auto &device : Peribus::sharedManager().devices()) {
        if (!isOrphanedDevice(*device))
            continue;
        logLine(formatted("Stopping orphan virtual device S/N: %@", device->serialNumber()));
        MasterDriverInterface::sharedInterface().removeVirtualDevice(
            VirtualDeviceDefinition{.identifier = identifierFromSerialNumber(device->serialNumber())}
                .record());
    }
}

// What older releases left

void VirtualDeviceController::buildDevices()
{
    postStartupStep(this, localized("Creating Virtual Devices…"));
    const QVariant inFile = readPropertyListFile(legacyFilePath()).value;
    const QVariantList entries =
        isArray(inFile) ? inFile.toList() : CorvanePrefs::sharedPrefs().virtualDevices();

    devicesFromLegacyFile_.clear();
    for (const QVariant &entry : entries)
        if (auto device = VirtualDevice::virtualDeviceWithDictionary(entry.toMap()))
            devicesFromLegacyFile_.push_back(std::move(device));
    legacyDevicesWereAdded_ = false;
    legacyFile_ = !isArray(inFile)                                      ? LegacyFile::Unused
                  : std::ssize(devicesFromLegacyFile_) < entries.size() ? LegacyFile::PartlyRead
                                                                        : LegacyFile::Read;
}

void VirtualDeviceController::addLegacyDevicesToRootGroup()
{
    for (const auto &device : std::exchange(devicesFromLegacyFile_, {})) {
        if (virtualDeviceWithSerialNumber(device->serialNumber()))
            continue;
        RootGroup::defaultRootGroup()->addChildren({device});
        device->hierarchyDidChange();
    }
    legacyDevicesWereAdded_ = true;
}

void VirtualDeviceController::programmingWasWritten()
{
    if (!legacyDevicesWereAdded_)
        return;
    CorvanePrefs::sharedPrefs().legacyValuesWereSaved({"VirtualDevices"});
    // Left where it is, the file would bring back devices that the user deletes.
    QFile file(legacyFilePath());
    if (legacyFile_ == LegacyFile::Unused || !file.exists())
        return;
    if (legacyFile_ == LegacyFile::Read ? !file.remove() : !moveFileAside(file.fileName()))
        logTrue("localError != ((void *)0)", file.errorString());
}

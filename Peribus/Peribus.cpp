#include "Peribus/Peribus.h"

#include "Platform/Machine.h"

#include <algorithm>

using namespace Platform;

const NotificationName PeribusWillAddDeviceNotification("PeribusWillAddDevice");
const NotificationName PeribusDidAddDeviceNotification("PeribusDidAddDevice");
const NotificationName PeribusWillRemoveDeviceNotification("PeribusWillRemoveDevice");
const NotificationName PeribusDidRemoveDeviceNotification("PeribusDidRemoveDevice");
const NotificationName PeribusDeviceListDidChangeNotification("PeribusDeviceListDidChangeNotification");
const NotificationName HIDDeviceChangedNotification("HIDDeviceChanged");

const Class Peribus::classObject{"Peribus", &Object::classObject};
bool Peribus::createElements = true;
std::vector<QVariantMap> Peribus::allowedDevices;
std::vector<QVariantMap> Peribus::disallowedDevices;
QString Peribus::virtualManufacturer;

namespace
{

/// Identical devices are numbered in the order of their ports, so that each keeps its number whichever comes
/// first. The newcomer is yet to be announced.
void number(Peribus::Devices clones, const VXHIDDevice *newcomer = nullptr)
{
    std::ranges::stable_sort(clones, {}, &HIDDevice::locationID);
    for (quint32 index = clones.size() > 1; const auto &device : clones) {
        if (device->index() != index) {
            device->changeIndexTo(index);
            if (device.get() != newcomer)
                post(HIDDeviceChangedNotification, device.get());
        }
        ++index;
    }
}

/// Whether the device belongs to a unit with that other one, which is on the same hub. A maker that puts
/// several devices behind a hub of its own gives them all its name and the unit's.
bool isOfSameUnit(const VXHIDDevice &device, const VXHIDDevice &other)
{
    const auto isNamedAlike = [&](const VXHIDDevice &one) {
        return !one.usbParentManufacturer().isNull() && !one.usbParentProduct().isNull() &&
               one.usbParentManufacturer() == device.manufacturer() &&
               one.usbParentProduct() == device.product();
    };
    return other.manufacturer() == device.manufacturer() && other.product() == device.product() &&
           isNamedAlike(device) && isNamedAlike(other);
}

} // namespace

/// Never destroyed: devices are in use until the very end of the process.
Peribus &Peribus::sharedManager()
{
    static Peribus &manager = *new Peribus;
    return manager;
}

Peribus::Peribus()
{
    Machine::current().hid().watch([this](const auto &hid) { hidDeviceAttached(hid); },
                                   [this](const auto &hid) { hidDeviceRemoved(hid); });
    // By then the devices that are present were reported.
    Machine::current().mainLoop().callLater([this] { endStartIfReady(); });
}

void Peribus::whenStarted(std::function<void()> call)
{
    callsAfterStart_.push_back(std::move(call));
    if (!isStartingUp_)
        Machine::current().mainLoop().callLater([this] { endStartIfReady(); });
}

void Peribus::endStartIfReady()
{
    isStartingUp_ = isStartingUp_ && !pendingDevices_.empty();
    if (!isStartingUp_)
        for (const auto &call : std::exchange(callsAfterStart_, {}))
            call();
}

void Peribus::hidDeviceAttached(const std::shared_ptr<HIDInterface> &hid)
{
    const auto device = VXHIDDevice::deviceWithInterface(hid);
    if (!device)
        return;
    pendingDevices_.push_back({device, isStartingUp_});
    number(clonesOfDevice(*device), device.get());
    post(PeribusWillAddDeviceNotification, this,
         {{HIDDeviceAttributesKey, QVariant::fromValue(device->attributes())},
          {PeribusDeviceKey, QVariant::fromValue(device)},
          {PeribusStartupDeviceKey, isStartingUp_}});
    device->open([this, device] { finishDevice(device); });
}

void Peribus::finishDevice(const std::shared_ptr<VXHIDDevice> &device)
{
    const auto pending = std::ranges::find(pendingDevices_, device, &PendingDevice::device);
    if (pending == pendingDevices_.end())
        return;
    const bool isStartupDevice = pending->isStartupDevice;
    device->buildDevice();
    const auto location = locationForDevice(*device);
    location->addDevice(device);
    if (!std::ranges::count(locations_, location))
        locations_.push_back(location);
    devices_.push_back(device);
    pendingDevices_.erase(pending);

    post(PeribusDidAddDeviceNotification, this,
         {{PeribusDeviceKey, QVariant::fromValue(device)}, {PeribusStartupDeviceKey, isStartupDevice}});
    post(PeribusDeviceListDidChangeNotification, this);
    endStartIfReady();
}

void Peribus::hidDeviceRemoved(const std::shared_ptr<HIDInterface> &hid)
{
    // Whoever heard that a device comes must hear that it goes, so one that left too soon is added first.
    const auto pending = std::ranges::find(pendingDevices_, hid,
                                           [](const PendingDevice &one) { return one.device->hidDevice(); });
    if (pending != pendingDevices_.end())
        finishDevice(std::shared_ptr(pending->device));

    const auto found = std::ranges::find(devices_, hid, &VXHIDDevice::hidDevice);
    if (found == devices_.end())
        return;
    const std::shared_ptr<VXHIDDevice> device = *found;
    post(PeribusWillRemoveDeviceNotification, device.get());
    std::erase(devices_, device);
    for (const auto &location : locations_)
        location->removeDevice(device);
    std::erase_if(locations_, [](const auto &location) { return location->numberOfDevices() == 0; });

    number(clonesOfDevice(*device));
    post(PeribusDidRemoveDeviceNotification, device.get());
    post(PeribusDeviceListDidChangeNotification, this);
}

Peribus::Devices Peribus::clonesOfDevice(const VXHIDDevice &device) const
{
    Devices clones = devices_;
    std::ranges::transform(pendingDevices_, std::back_inserter(clones), &PendingDevice::device);
    std::erase_if(clones, [&](const auto &other) {
        return !other->isSameKindAs(device) ||
               (!virtualManufacturer.isNull() && other->manufacturer() == virtualManufacturer);
    });
    return clones;
}

Peribus::Devices Peribus::devicesWithCriteria(const QVariantMap &criteria) const
{
    Devices found;
    std::ranges::copy_if(devices_, std::back_inserter(found),
                         [&](const auto &device) { return device->matchesCriteria(criteria); });
    return found;
}

Peribus::Devices Peribus::devicesWithUsagePage(quint32 page, quint32 usage) const
{
    return devicesWithCriteria({{HIDDeviceUsagePageKey, page}, {HIDDeviceUsageKey, usage}});
}

std::shared_ptr<HIDLocation> Peribus::locationForDevice(const VXHIDDevice &device) const
{
    const quint32 hub = stripPortNumberFromLocationID(device.locationID());
    const auto holds = [&](const std::shared_ptr<HIDLocation> &location) {
        return location->locationID() == device.locationID() ||
               (stripPortNumberFromLocationID(location->locationID()) == hub &&
                std::ranges::all_of(location->devices(),
                                    [&](const auto &other) { return isOfSameUnit(device, *other); }));
    };
    const auto found = std::ranges::find_if(locations_, holds);
    return found == locations_.end() ? std::make_shared<HIDLocation>(device) : *found;
}

quint32 Peribus::stripPortNumberFromLocationID(quint32 locationID)
{
    for (quint32 mask = 0xF; mask; mask <<= 4)
        if (locationID & mask)
            return locationID & ~mask;
    return 0;
}

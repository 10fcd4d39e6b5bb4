#include "Devices/Types/KnownDevicesController.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/ProductFolder.h"
#include "Basics/ProgramRole.h"
#include "Devices/Controls/HIDAdditions.h"
#include "Peribus/Peribus.h"
#include "Platform/Bundle.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"

using namespace Platform;

namespace
{

/// Of the records that don't say theirs.
constexpr quint64 minimumVersion = 410;

QString filePath() { return applicationSupportFolder() + "/Known Devices.plist"; }

/// Takes the place of the one of its version, and the first place.
void put(const std::shared_ptr<DeviceType> &type, DeviceTypeSet &types)
{
    DeviceTypeVersions &versions = types[DeviceTypesController::keyStringForDevice(*type)];
    std::erase_if(versions, [&](const auto &other) { return other->version() == type->version(); });
    versions.insert(versions.begin(), type);
}

bool isAttached(const DeviceType &type)
{
    const QString key = DeviceTypesController::keyStringForDevice(type);
    return std::ranges::any_of(Peribus::sharedManager().devices(), [&](const auto &device) {
        return DeviceTypesController::keyStringForDevice(*device) == key;
    });
}

} // namespace

const HolderClass KnownDevicesController::classObject{
    "KnownDevicesController", &DeviceTypesController::classObject, make<KnownDevicesController>};

KnownDevicesController &KnownDevicesController::sharedController()
{
    static const auto controller = [] {
        auto made = std::make_shared<KnownDevicesController>();
        made->rebuild();
        return made;
    }();
    return *controller;
}

void KnownDevicesController::rebuild()
{
    deviceTypes_.clear();
    masterDeviceTypes_.clear();
    const PropertyListFile known = readPropertyListFile(filePath());
    QVariantMap dictionary = known.value.toMap();
    if (const QVariantMap legacy = CorvanePrefs::sharedPrefs().deviceTypesDict();
        dictionary.isEmpty() && !legacy.isEmpty()) {
        dictionary.insert("UserDeviceTypes", legacy);
        needsToBeWritten_ = true;
    }
    if (factoryDeviceTypes_.empty())
        dictionary.insert(readPropertyListFile(Bundle::resource("Factory Devices.plist")).value.toMap());

    const bool isGood = known.state == PropertyListFile::Absent || isDictionary(known.value) ||
                        logNotA("object", "dictionary", known.problem);
    const bool isAllRead = buildDeviceTypesWithDictionary(dictionary) && isGood;
    const bool mayMove = programRole() == ProgramRole::Editor && known.state != PropertyListFile::Unreadable;
    if (!isAllRead && mayMove) {
        keptFile_ = moveFileAside(filePath()).value_or(QString());
        needsToBeWritten_ = true;
    }
    refreshFromFactoryDeviceTypes();
}

/// False, after a line in the log, when the dictionary holds something else than it should. All the rest
/// is taken.
bool KnownDevicesController::buildDeviceTypesWithDictionary(const QVariantMap &dictionary)
{
    const auto readSet = [&](const char *key, const HolderClass &kind, const auto &add) {
        const QVariant set = dictionary.value(key, QVariantMap());
        if (!isDictionary(set))
            return logNotA("object", "dictionary");
        bool isRead = true;
        for (const QVariant &entry : set.toMap())
            for (const QVariant &stored : isDictionary(entry) ? QVariantList{entry} : entry.toList()) {
                if (!isDictionary(stored))
                    continue;
                const auto type = DeviceType::withDictionary(stored.toMap(), minimumVersion, kind);
                isRead &= type != nullptr;
                if (type)
                    add(type);
            }
        return isRead;
    };
    const auto readInto = [&](const char *key, DeviceTypeSet &types) {
        return readSet(key, DeviceType::classObject, [&](const auto &type) { put(type, types); });
    };
    bool isAllRead = readSet("UserDeviceTypes", UserDeviceType::classObject,
                             [this](const auto &type) { addDeviceType(type); });
    isAllRead &= readInto("MasterDeviceTypes", masterDeviceTypes_);
    isAllRead &= readInto("ImportedDeviceTypes", importedDeviceTypes_);
    isAllRead &= readInto("FactoryDeviceTypes", factoryDeviceTypes_);

    const QVariant keys = dictionary.value("ExplicitDeviceTypes", QVariantList());
    if (!isArray(keys))
        return logNotA("object", "list");
    for (const QVariant &key : keys.toList())
        if (isString(key))
            explicitDeviceTypes_.insert(key.toString());
    return isAllRead;
}

/// A new release of the program may know devices better that the user has already.
void KnownDevicesController::refreshFromFactoryDeviceTypes()
{
    std::erase_if(deviceTypes_, [](const auto &entry) { return entry.second.empty(); });
    for (auto &[key, versions] : deviceTypes_) {
        const auto factory = deviceTypeForDevice(*versions.front(), factoryDeviceTypes_, true);
        for (auto &type : versions) {
            if (factory)
                type = type->deviceTypeByMergingBuiltInType(*factory, true);
            type->addSpecialControls();
        }
    }
}

std::shared_ptr<DeviceType>
KnownDevicesController::deviceTypeForDevice(const HIDDevice &device, bool requireVersionMatch, bool createNew)
{
    if (auto type = deviceTypeForDevice(device, deviceTypes_, requireVersionMatch))
        return type;
    const auto factory = deviceTypeForDevice(device, factoryDeviceTypes_, requireVersionMatch);
    const auto master = deviceTypeForDevice(device, masterDeviceTypes_, requireVersionMatch);
    if (!createNew)
        return factory ? factory : master;
    if (!master)
        return nullptr;

    const auto type = factory ? master->deviceTypeByMergingBuiltInType(*factory, false) : master->copy();
    if (const auto otherVersion = deviceTypeForDevice(device, deviceTypes_, false))
        type->hidden |= otherVersion->hidden;
    addDeviceType(type);
    post(DeviceTypesControllerTypeListChangedNotification, type.get());
    return type;
}

std::shared_ptr<DeviceType> KnownDevicesController::masterDeviceTypeForDevice(const HIDDevice &device) const
{
    return deviceTypeForDevice(device, masterDeviceTypes_, false);
}

void KnownDevicesController::updateDeviceType(VXHIDDevice &device)
{
    const auto known = deviceTypeForDevice(device, false, false);
    const bool isPad = device.padInterface() == PadInterface::Keys;
    if (known && isPad)
        learnPadAnew(*known, device);
    // A device whose kind is known in another version goes on being described by that. Types that were
    // imported may list fewer controls than the device has.
    if (known && known->version() != device.version()) {
        needsToBeWritten_ |= explicitDeviceTypes_.insert(keyStringForDevice(*known, true)).second;
        return known->addWhatIsMissing(*DeviceType::withDevice(device));
    }
    if (isPad || !deviceTypeForDevice(device, masterDeviceTypes_, true) || isCorvaneVirtualDevice(device))
        put(DeviceType::withDevice(device), masterDeviceTypes_);
    explicitDeviceTypes_.insert(keyStringForDevice(device, true));
    DeviceTypesController::updateDeviceType(device);
    if (const auto type = deviceTypeForDevice(device, true, false))
        type->addWhatIsMissing(*deviceTypeForDevice(device, masterDeviceTypes_, true));

    DeviceTypeVersions unknown = deviceTypes_[keyStringForDevice(device)];
    std::erase_if(unknown,
                  [this](const auto &type) { return deviceTypeForDevice(*type, masterDeviceTypes_, true); });
    for (const auto &type : unknown)
        removeDeviceType(type);
    needsToBeWritten_ = true;
}

/// Pads don't say themselves what keys they have, and an older release of the program may not have known it.
/// Or the type came from a file that numbers the keys otherwise, and perhaps from a pad of another version.
void KnownDevicesController::learnPadAnew(DeviceType &known, VXHIDDevice &pad)
{
    const bool comesWithProgram = deviceTypeForDevice(pad, factoryDeviceTypes_, false) != nullptr;
    if (comesWithProgram || known.hasOnlyInputsOf(*DeviceType::withDevice(pad)))
        return;
    known.updateFromDevice(pad);
    needsToBeWritten_ = true;
    post(DeviceTypesControllerTypeListChangedNotification, &known);
}

void KnownDevicesController::useDeviceType(std::shared_ptr<DeviceType> type)
{
    DeviceTypesController::useDeviceType(std::move(type));
    invalidate();
}

bool KnownDevicesController::canEditDeviceType(const DeviceType &type) const
{
    return DeviceTypesController::canEditDeviceType(type) &&
           explicitDeviceTypes_.contains(keyStringForDevice(type, true));
}

void KnownDevicesController::importDeviceTypes(const DeviceTypeVersions &types, bool explicitly)
{
    for (const auto &type : types) {
        put(type, importedDeviceTypes_);
        // What describes such devices here, maybe learnt from one of another version: its keys are the same.
        const auto known = deviceTypeForDevice(*type, false, false);
        const auto changed = known ? known->copy() : type;
        const bool isNew =
            explicitly && explicitDeviceTypes_.insert(keyStringForDevice(*changed, true)).second;
        changed->takeNames(*type, explicitly);
        if (!masterDeviceTypeForDevice(*type)) // no such device was here
            changed->addWhatIsMissing(*type);
        // The palette's live controls are those of the very type.
        const bool isInUse = known && deviceTypeForDevice(*type, deviceTypes_, false) == known;
        if (isNew || !isInUse || changed->dictRepresentation() != known->dictRepresentation())
            useDeviceType(changed);
    }
}

void KnownDevicesController::doDeleteDeviceType(std::shared_ptr<DeviceType> type, bool all)
{
    if (all && !isAttached(*type)) {
        masterDeviceTypes_.erase(keyStringForDevice(*type));
        importedDeviceTypes_.erase(keyStringForDevice(*type));
    }
    DeviceTypesController::doDeleteDeviceType(type, all);
}

void KnownDevicesController::duplicateVirtualMasterDeviceTypeWithSerialNumber(const QString &oldNumber,
                                                                              const QString &newNumber)
{
    const auto typesWithNumber = [this](const QString &number) {
        return std::ranges::find_if(masterDeviceTypes_, [&](const auto &entry) {
            return entry.first.startsWith("0:0:") && entry.first.endsWith(":" + number);
        });
    };
    if (typesWithNumber(newNumber) != masterDeviceTypes_.end()) {
        logFailed("newKey == ((void *)0)");
        return;
    }
    const auto found = typesWithNumber(oldNumber);
    if (found == masterDeviceTypes_.end())
        return;
    QVariantMap dictionary = found->second.front()->dictRepresentation();
    dictionary.insert(HIDDeviceSerialNumberKey, newNumber);
    put(DeviceType::withDictionary(dictionary, minimumVersion), masterDeviceTypes_);
}

QVariantMap KnownDevicesController::usersTypeOfVirtualDevice(const HIDDevice &device) const
{
    const auto type = deviceTypeForDevice(device, deviceTypes_, false);
    const auto master = masterDeviceTypeForDevice(device);
    const QVariantMap dictionary = type ? type->dictRepresentation() : QVariantMap();
    return master && dictionary == master->dictRepresentation() ? QVariantMap() : dictionary;
}

void KnownDevicesController::giveTypeToVirtualDevice(QVariantMap dictionary, const HIDDevice &device)
{
    dictionary.insert(HIDDeviceSerialNumberKey, device.serialNumber());
    const auto type = DeviceType::withDictionary(dictionary, minimumVersion, UserDeviceType::classObject);
    if (!type || keyStringForDevice(*type) != keyStringForDevice(device) ||
        deviceTypeForDevice(device, deviceTypes_, false))
        return;
    addDeviceType(type);
    needsToBeWritten_ = true;
    post(DeviceTypesControllerTypeListChangedNotification, type.get());
}

/// Forgets the types of virtual devices that the programming no longer has.
static size_t purgeUnneededTypes(DeviceTypeSet &types)
{
    return std::erase_if(types, [](const auto &entry) {
        return !entry.second.empty() && isOrphanedDevice(*entry.second.front());
    });
}

bool KnownDevicesController::writeToFileIfNeeded(QString *problem)
{
    if (!needsToBeWritten_)
        return true;
    if (programRole() != ProgramRole::Editor)
        return logFailed("programRole() == ProgramRole::Editor");
    purgeUnneededTypes(masterDeviceTypes_);
    if (purgeUnneededTypes(deviceTypes_))
        post(DeviceTypesControllerTypeListChangedNotification);
    if (QString reason; !writePropertyListFile(filePath(), dictRepresentation(), &reason)) {
        if (problem)
            *problem = formatted("%@: %@", filePath(), reason);
        return logTrue("localError != ((void *)0)", reason);
    }
    needsToBeWritten_ = isEdited_ = false;
    CorvanePrefs::sharedPrefs().legacyValuesWereSaved({"DeviceTypes"});
    return true;
}

QVariantMap KnownDevicesController::dictRepresentation() const
{
    return {{"UserDeviceTypes", DeviceTypesController::dictRepresentation()},
            {"MasterDeviceTypes", dictRepresentationOf(masterDeviceTypes_)},
            {"ImportedDeviceTypes", dictRepresentationOf(importedDeviceTypes_)},
            {"ExplicitDeviceTypes", QVariantList(explicitDeviceTypes_.begin(), explicitDeviceTypes_.end())}};
}

QString KnownDevicesController::description() const
{
    return "KnownDevicesController: " + DeviceTypesController::description();
}

#include "Devices/Types/DeviceTypesController.h"

#include "Basics/CorvaneUndoManager.h"
#include "Devices/Controls/HIDAdditions.h"
#include "Devices/UsedDevices.h"
#include "Peribus/Peribus.h"
#include "Platform/TextFormat.h"

#include <QDate>

using namespace Platform;

const NotificationName
    DeviceTypesControllerTypeListChangedNotification("DeviceTypesController_TypeListChanged");
const NotificationName
    DeviceTypesControllerDeviceTypeChangedNotification("DeviceTypesController_DeviceTypeChanged");
const NotificationName DeviceTypesControllerDidDeleteDeviceTypeNotification(
    "DeviceTypesController_DidDeleteDeviceTypeNotification");

namespace
{

bool contains(const DeviceTypeVersions &versions, const DeviceType &type)
{
    return std::ranges::any_of(versions, [&](const auto &one) { return one->isEqual(type); });
}

bool areEqual(const DeviceTypeSet &one, const DeviceTypeSet &other)
{
    const auto areTypesEqual = [](const auto &left, const auto &right) { return left->isEqual(*right); };
    return std::ranges::equal(one, other, [&](const auto &left, const auto &right) {
        return left.first == right.first && std::ranges::equal(left.second, right.second, areTypesEqual);
    });
}

/// Calls the function with each device type that only the first set has.
void forEachMissing(const DeviceTypeSet &types, const DeviceTypeSet &others, const auto &function)
{
    for (const auto &[key, versions] : types) {
        const auto found = others.find(key);
        for (const auto &type : versions)
            if (found == others.end() || !contains(found->second, *type))
                function(type);
    }
}

} // namespace

const Setting DeviceTypesController::settings[] = {
    {.property = "DeviceTypes",
     .field = {&DeviceTypesController::storedDeviceTypes, &DeviceTypesController::takeDeviceTypes}},
};

const HolderClass DeviceTypesController::classObject{"DeviceTypesController", &PropertyHolder::classObject,
                                                     make<DeviceTypesController>, settings};

QString DeviceTypesController::keyStringForDevice(const HIDDevice &device, bool includingVersion)
{
    // A virtual device keeps its type, and the names in it, when it gets another vendor and product.
    if (isCorvaneVirtualDevice(device))
        return formatted("0:0:%lu:%lu:%@", device.usagePage(), device.usage(), device.serialNumber());
    const QString key = device.descriptorString();
    return includingVersion ? key + formatted("#%04lX", device.version()) : key;
}

bool DeviceTypesController::isObsoleteDeviceType(const DeviceType &type)
{
    const QString key = keyStringForDevice(type);
    if (key == "4152:1911:1:2" || key == "4152:1911:65280:1") {
        const QDate date = QDate::fromString(type.title, "'Halvex ('yyyy-MM-dd')'");
        return date.isValid() && date <= QDate(2008, 11, 9);
    }
    return key == "5426:275:1:6" && (type.multipleIndicies || type.standardElementTypeCache().size() > 300);
}

std::shared_ptr<DeviceType> DeviceTypesController::deviceTypeForDevice(const HIDDevice &device,
                                                                       bool requireVersionMatch, bool)
{
    return deviceTypeForDevice(device, deviceTypes_, requireVersionMatch);
}

std::shared_ptr<DeviceType> DeviceTypesController::deviceTypeForDevice(const HIDDevice &device,
                                                                       const DeviceTypeSet &types,
                                                                       bool requireVersionMatch)
{
    const auto found = types.find(keyStringForDevice(device));
    std::shared_ptr<DeviceType> choice;
    if (found == types.end())
        return choice;
    for (const auto &type : found->second) {
        if (requireVersionMatch && type->version() != device.version())
            continue;
        if (!choice || (choice->version() != device.version() && type->version() > choice->version()))
            choice = type;
    }
    return choice;
}

std::shared_ptr<ElementType> DeviceTypesController::elementTypeForElement(const HIDElement &element)
{
    const auto device = element.device();
    const auto type = device ? deviceTypeForDevice(*device) : nullptr;
    return type ? type->standardElementTypeForCookie(element.cookie()) : nullptr;
}

std::shared_ptr<ElementType> DeviceTypesController::elementTypeForEvent(const HIDValueEvent &event,
                                                                        const HIDDevice &device)
{
    const auto type = deviceTypeForDevice(device);
    return type ? type->elementTypeForEvent(event) : nullptr;
}

std::shared_ptr<ElementType>
DeviceTypesController::bestElementTypeForElementAttributes(const HIDElementAttributes &attributes,
                                                           bool allowNonStandard)
{
    const auto device = attributes.device();
    const auto type = device ? deviceTypeForDevice(*device) : nullptr;
    if (!type)
        return nullptr;
    // The user may have given several controls one name.
    const auto numbered = type->standardElementTypeForCookie(attributes.cookie());
    if (numbered && !numbered->spurious && numbered->name() == attributes.name())
        return numbered;
    if (auto named = type->elementTypeWithName(attributes.name(), allowNonStandard))
        return named;
    auto used = type->elementTypeForUsagePage(attributes.usagePage(), attributes.usage(), false);
    if (used && used->cookie() == attributes.cookie())
        return used;
    return type->nonStandardElementTypeForCookie(attributes.cookie());
}

void DeviceTypesController::updateDeviceType(VXHIDDevice &device)
{
    const auto type = deviceTypeForDevice(device, true, true);
    if (!type)
        return;
    if (device.index() != 0 && !type->multipleIndicies) {
        type->multipleIndicies = true;
        post(DeviceTypesControllerDeviceTypeChangedNotification, type.get());
    }
    if (isCorvaneVirtualDevice(*type) || type->deviceTypeVersion < DeviceType::currentVersion)
        type->updateFromDevice(device);
}

void DeviceTypesController::useDeviceType(std::shared_ptr<DeviceType> type)
{
    DeviceTypeVersions &versions = deviceTypes_[keyStringForDevice(*type)];
    std::erase_if(versions, [&](const auto &other) {
        return isObsoleteDeviceType(*other) || other->version() == type->version();
    });
    versions.push_back(type);
    post(DeviceTypesControllerTypeListChangedNotification, type.get());
}

void DeviceTypesController::addDeviceType(const std::shared_ptr<DeviceType> &type)
{
    if (!isObsoleteDeviceType(*type))
        deviceTypes_[keyStringForDevice(*type)] = {type};
}

void DeviceTypesController::removeDeviceType(std::shared_ptr<DeviceType> type)
{
    const auto found = deviceTypes_.find(keyStringForDevice(*type));
    if (found != deviceTypes_.end())
        std::erase_if(found->second, [&](const auto &other) { return other->isEqual(*type); });
}

bool DeviceTypesController::canEditDeviceType(const DeviceType &type) const
{
    return type.vendorID() == vendorOfPads || isCorvaneVirtualDevice(type);
}

DeviceTypeSet DeviceTypesController::editableDeviceTypes() const
{
    DeviceTypeSet editable = deviceTypes_;
    std::erase_if(editable, [this](const auto &entry) {
        return entry.second.empty() || !canEditDeviceType(*entry.second.front());
    });
    return editable;
}

std::vector<DeviceTypeVersions> DeviceTypesController::deviceTypesByStandardName() const
{
    const auto rank = [](const DeviceTypeVersions &versions) {
        const DeviceType &type = *versions.front();
        const QString usageName = Peribus::nameOfUsagePage(type.usagePage(), type.usage());
        return std::tuple(type.standardProduct().toCaseFolded(), usageName.toCaseFolded(), type.productID());
    };
    std::vector<DeviceTypeVersions> list;
    for (const auto &[key, versions] : editableDeviceTypes())
        list.push_back(versions);
    std::ranges::stable_sort(list, {}, rank);
    return list;
}

bool DeviceTypesController::changeDeviceTypesTo(const DeviceTypeSet &types)
{
    if (areEqual(types, deviceTypes_))
        return false;
    const DeviceTypeSet former = std::exchange(deviceTypes_, types);
    const auto announce = [this](const std::shared_ptr<DeviceType> &type) {
        post(DeviceTypesControllerDidDeleteDeviceTypeNotification, this,
             {{DeviceTypesControllerDeviceTypeKey, QVariant::fromValue(type)}});
    };
    forEachMissing(types, former, announce);
    forEachMissing(former, types, announce);
    post(DeviceTypesControllerTypeListChangedNotification);
    return true;
}

bool DeviceTypesController::takeDeviceTypes(const QVariant &types)
{
    return types.metaType() == QMetaType::fromType<DeviceTypeSet>() &&
           changeDeviceTypesTo(types.value<DeviceTypeSet>());
}

void DeviceTypesController::doDeleteDeviceType(std::shared_ptr<DeviceType> type, bool all)
{
    const auto found = deviceTypes_.find(keyStringForDevice(*type));
    if (found == deviceTypes_.end())
        return;
    DeviceTypeVersions kept = found->second;
    std::erase_if(kept, [&](const auto &other) { return all || other->isEqual(*type); });
    doChangeVersions(keyStringForDevice(*type), kept);
}

/// Undo knows only of this kind, and so leaves alone the devices that were met since.
void DeviceTypesController::doChangeVersions(const QString &key, const DeviceTypeVersions &versions)
{
    DeviceTypeSet types = deviceTypes_;
    const DeviceTypeVersions former = std::exchange(types[key], versions);
    if (versions.empty())
        types.erase(key);
    if (!setProperty(QVariant::fromValue(types), "DeviceTypes"))
        return;
    const StandsAlone joinsNoOther;
    CorvaneUndoManager::currentUndoManager()->registerUndo(shared_from_this(), "doChangeVersions",
                                                           [=, this] { doChangeVersions(key, former); });
}

QVariantMap DeviceTypesController::dictRepresentation() const { return dictRepresentationOf(deviceTypes_); }

QVariantMap DeviceTypesController::dictRepresentationOf(const DeviceTypeSet &types)
{
    QVariantMap dictionary;
    for (const auto &[key, versions] : types) {
        QVariantList list;
        for (const auto &type : versions)
            list.append(type->dictRepresentation());
        dictionary.insert(key, list);
    }
    return dictionary;
}

QString DeviceTypesController::description() const
{
    return "DeviceTypesController: " + PropertyHolder::description();
}

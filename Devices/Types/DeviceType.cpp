#include "Devices/Types/DeviceType.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Types/DeviceTypesController.h"
#include "Peribus/Peribus.h"
#include "Peribus/SpecialDevices.h"
#include "Platform/TextFormat.h"

#include <ranges>

using namespace Platform;

const NotificationName DevicePreferencesChangedNotification("DevicePreferencesChanged");

namespace
{

std::shared_ptr<ElementType> findIn(const DeviceType::ElementTypes &types, const auto &isWanted)
{
    for (const auto &[id, type] : types)
        if (isWanted(*type))
            return type;
    return nullptr;
}

std::shared_ptr<ElementType> entryOf(const DeviceType::ElementTypes &types, qint64 typeID)
{
    const auto found = types.find(typeID);
    return found == types.end() ? nullptr : found->second;
}

bool areAlike(const ElementType &one, const ElementType &other)
{
    return one.matches(other, HIDElement::Type | HIDElement::UsagePage | HIDElement::Usage);
}

/// Which of the others is this control, though it may have another number there. Of several that are alike
/// only the number tells.
std::shared_ptr<ElementType> counterpart(const ElementType &control, const DeviceType::ElementTypes &itsOwn,
                                         const DeviceType::ElementTypes &others)
{
    const auto numbered = entryOf(others, control.typeID);
    if (numbered && areAlike(*numbered, control))
        return numbered;
    const auto isLikeIt = [&](const auto &entry) { return areAlike(*entry.second, control); };
    const bool isOnlyOne =
        std::ranges::count_if(itsOwn, isLikeIt) == 1 && std::ranges::count_if(others, isLikeIt) == 1;
    return isOnlyOne ? std::ranges::find_if(others, isLikeIt)->second : nullptr;
}

bool areEqual(const DeviceType::ElementTypes &one, const DeviceType::ElementTypes &other)
{
    return std::ranges::equal(
        one, other, [](const auto &left, const auto &right) { return left.second->isEqual(*right.second); });
}

} // namespace

const Setting DeviceType::settings[] = {
    framework<&HIDDeviceFields::manufacturer>(HIDDeviceManufacturerKey, Reading::String),
    {.key = "UserDeviceManufacturer",
     .field = &DeviceType::userManufacturer,
     .sparse = true,
     .maximum = longestName},
    framework<&HIDDeviceFields::product>(HIDDeviceProductKey, Reading::String),
    {.key = "UserDeviceProduct", .field = &DeviceType::userProduct, .sparse = true, .maximum = longestName},
    framework<&HIDDeviceFields::maxCookie>(HIDDeviceMaxCookieKey, Reading::Int, Required),
    {.key = "MultipleIndicies",
     .field = &DeviceType::multipleIndicies,
     .reading = Reading::Int,
     .sparse = true},
    framework<&HIDDeviceFields::productID>(HIDDeviceProductIDKey, Reading::Int, Required),
    framework<&HIDDeviceFields::serialNumber>(HIDDeviceSerialNumberKey, Reading::String),
    framework<&HIDDeviceFields::transport>(HIDDeviceTransportKey, Reading::String),
    framework<&HIDDeviceFields::usagePage>(HIDDeviceUsagePageKey, Reading::Int, Required),
    framework<&HIDDeviceFields::usage>(HIDDeviceUsageKey, Reading::Int, Required),
    framework<&HIDDeviceFields::vendorID>(HIDDeviceVendorIDKey, Reading::Int, Required),
    framework<&HIDDeviceFields::version>(HIDDeviceVersionKey, Reading::Int),
    {.key = "UserTitle", .field = &DeviceType::title, .sparse = true, .maximum = longestName},
    {.key = "UserHidden", .field = &DeviceType::hidden, .reading = Reading::Int, .sparse = true},
    {.key = "Version", .field = &DeviceType::deviceTypeVersion, .reading = Reading::Int},
    {.key = "ClassName", .field = &DeviceType::className, .sparse = true},
    {.key = "CoordinatorClass", .field = &DeviceType::coordinatorClass, .sparse = true},
    {.key = "PreferredSortMethod", .field = &DeviceType::preferredSortMethod, .sparse = true},
    {.key = HIDElementCookieKey,
     .property = {},
     .field = {&DeviceType::storedElementTypes<&DeviceType::standardElementTypes_>,
               &DeviceType::takeElementTypes<&DeviceType::standardElementTypes_>},
     .reading = Reading::Dictionary,
     .required = true},
    {.key = "NonStandardCookies",
     .property = {},
     .field = {&DeviceType::storedElementTypes<&DeviceType::nonStandardElementTypes_>,
               &DeviceType::takeElementTypes<&DeviceType::nonStandardElementTypes_>},
     .reading = Reading::Dictionary,
     .sparse = true},
};

const HolderClass DeviceType::classObject{"DeviceType", &PropertyHolder::classObject, make<DeviceType>,
                                          settings};
const HolderClass UserDeviceType::classObject{"UserDeviceType", &DeviceType::classObject,
                                              make<UserDeviceType>};

std::shared_ptr<DeviceType> DeviceType::withDevice(VXHIDDevice &device)
{
    const auto type = std::make_shared<DeviceType>();
    type->fields_ = device.fields();
    type->fields_.index = type->fields_.locationID = 0;
    type->multipleIndicies = device.index() != 0;
    type->updateFromDevice(device);
    return type;
}

void DeviceType::updateFromDevice(VXHIDDevice &device)
{
    const ElementTypes former = std::exchange(standardElementTypes_, {});
    for (const auto &element : device.elements())
        add(standardElementTypes_, ElementType::withElement(*element));
    addSpecialControls();
    for (const auto &[id, type] : standardElementTypes_) {
        // With another count of buttons, the axes of a virtual device have other cookies.
        if (const auto known = counterpart(*type, standardElementTypes_, former)) {
            type->userClass = known->userClass;
            type->userName = known->userName;
            type->scroll = known->scroll;
            type->hidden = known->hidden;
            type->spurious = known->spurious;
        }
    }
    fields_.manufacturer = device.manufacturer();
    fields_.product = device.product();
    fields_.vendorID = device.vendorID();
    fields_.productID = device.productID();
    fields_.maxCookie = device.maxCookie();
}

void DeviceType::addSpecialControls()
{
    for (const SpecialControl &control : specialControlsOf(fields_)) {
        // Some devices have elements for them, but those don't say which block suits them.
        const auto known = entryOf(standardElementTypes_, control.fields.cookie);
        if (!known || (known->className().isEmpty() && known->typeMatchesMask(HIDElement::Features)))
            add(standardElementTypes_, ElementType::withSpecialControl(control));
    }
}

std::shared_ptr<DeviceType> DeviceType::withDictionary(const QVariantMap &dictionary, quint64 minimumVersion,
                                                       const HolderClass &kind)
{
    const auto type = std::static_pointer_cast<DeviceType>(kind.make());
    type->deviceTypeVersion = minimumVersion;
    return type->initWithDictionary(dictionary) ? type : nullptr;
}

bool DeviceType::initWithDictionary(const QVariantMap &dictionary)
{
    if (!PropertyHolder::initWithDictionary(dictionary))
        return false;
    if (title.isEmpty())
        title = automaticTitle;
    return true;
}

bool UserDeviceType::initWithDictionary(const QVariantMap &dictionary)
{
    if (!DeviceType::initWithDictionary(dictionary))
        return false;
    if (deviceTypeVersion >= currentVersion)
        return true;
    for (const auto &[id, type] : standardElementTypeCache()) {
        type->doubtful |= Peribus::isDoubtfulUsagePage(type->usagePage(), type->usage());
        type->spurious |= Peribus::isSpuriousUsagePage(type->usagePage(), type->usage());
    }
    return true;
}

template <DeviceType::ElementTypes DeviceType::*member>
bool DeviceType::takeElementTypes(const QVariant &value)
{
    for (const QVariant &entry : value.toMap())
        if (isDictionary(entry))
            if (auto type = ElementType::elementTypeWithDictionary(entry.toMap()))
                add(this->*member, std::move(type));
    return true;
}

template <DeviceType::ElementTypes DeviceType::*member>
QVariant DeviceType::storedElementTypes() const
{
    QVariantMap dictionaries;
    for (const auto &[id, type] : this->*member)
        dictionaries.insert(QString::number(id), type->dictRepresentation());
    return dictionaries;
}

void DeviceType::add(ElementTypes &types, std::shared_ptr<ElementType> type)
{
    type->deviceType = std::static_pointer_cast<DeviceType>(shared_from_this());
    types[type->typeID] = std::move(type);
}

QVariantMap DeviceType::dictRepresentation() const
{
    QVariantMap dictionary = PropertyHolder::dictRepresentation();
    dictionary.insert("Version", currentVersion);
    return dictionary;
}

QVariantMap DeviceType::scratchpadRepresentation() const
{
    const QString usageName = Peribus::nameOfUsagePage(usagePage(), usage());
    return {{"ScratchpadContent", QVariantList{dictRepresentation()}},
            {"ScratchpadTitle", formatted("%@ (%@)", standardProduct(), usageName)},
            {"ScratchpadIdentifier", DeviceTypesController::keyStringForDevice(*this)}};
}

std::shared_ptr<DeviceType> DeviceType::copy() const
{
    const auto copy = copyAs<DeviceType>();
    for (const auto types : {&DeviceType::standardElementTypes_, &DeviceType::nonStandardElementTypes_})
        for (const auto &[id, type] : this->*types)
            copy->add(copy.get()->*types, type->copy());
    return copy;
}

bool DeviceType::isEqual(const DeviceTypeRecord &other) const
{
    if (this == &other)
        return true;
    if (!DeviceTypeRecord::isEqual(other))
        return false;
    const auto &type = static_cast<const DeviceType &>(other);
    return areEqual(standardElementTypes_, type.standardElementTypes_) &&
           areEqual(nonStandardElementTypes_, type.nonStandardElementTypes_);
}

std::shared_ptr<DeviceType> DeviceType::deviceTypeByMergingDeviceType(const DeviceType &other,
                                                                      bool otherHasPriority) const
{
    auto merged = copy();
    if (isEqual(other))
        return merged;
    merged->deviceTypeVersion = currentVersion;
    merged->title = other.title;
    merged->className = other.className;
    merged->coordinatorClass = other.coordinatorClass;
    merged->hidden |= otherHasPriority && other.hidden;
    takeUnlessEmpty(merged->fields_.manufacturer, other.standardManufacturer());
    takeUnlessEmpty(merged->userManufacturer, other.userManufacturer);
    takeUnlessEmpty(merged->fields_.product, other.standardProduct());
    takeUnlessEmpty(merged->userProduct, other.userProduct);
    takeUnlessEmpty(merged->preferredSortMethod, other.preferredSortMethod);

    merged->standardElementTypes_.clear();
    for (const auto &[id, type] : other.standardElementTypes_) {
        const auto own = entryOf(standardElementTypes_, id);
        merged->add(merged->standardElementTypes_,
                    own ? own->elementTypeByMergingElementType(*type, otherHasPriority) : type->copy());
    }
    merged->nonStandardElementTypes_.clear();
    for (const auto &[id, type] : other.nonStandardElementTypes_) {
        auto copied = type->copy();
        if (const auto own = entryOf(nonStandardElementTypes_, id)) {
            takeUnlessEmpty(copied->userName, own->userName);
            takeUnlessEmpty(copied->userClass, own->userClass);
            copied->hidden |= own->hidden;
            copied->scroll &= own->scroll;
        }
        merged->add(merged->nonStandardElementTypes_, std::move(copied));
    }
    return merged;
}

std::shared_ptr<DeviceType> DeviceType::deviceTypeByMergingBuiltInType(const DeviceType &builtIn,
                                                                       bool isUsersType) const
{
    const auto merged = deviceTypeByMergingDeviceType(builtIn, true);
    merged->addWhatIsMissing(*this);
    if (!isUsersType)
        return merged;
    merged->hidden = hidden;
    for (const auto types : {&DeviceType::standardElementTypes_, &DeviceType::nonStandardElementTypes_})
        for (const auto &[id, own] : this->*types) {
            const auto type = entryOf(merged.get()->*types, id);
            type->hidden = own->hidden;
            type->scroll = own->scroll;
        }
    return merged;
}

void DeviceType::addWhatIsMissing(const DeviceType &other)
{
    for (const auto types : {&DeviceType::standardElementTypes_, &DeviceType::nonStandardElementTypes_})
        for (const auto &[id, type] : other.*types)
            if (!entryOf(this->*types, id))
                add(this->*types, type->copy());
}

void DeviceType::takeNames(const DeviceType &other, bool otherHasPriority)
{
    const auto take = [&](QString &name, const QString &otherName) {
        if (otherHasPriority || name.isEmpty())
            takeUnlessEmpty(name, otherName);
    };
    take(userManufacturer, other.userManufacturer);
    take(userProduct, other.userProduct);
    hidden |= otherHasPriority && other.hidden;
    for (const auto types : {&DeviceType::standardElementTypes_, &DeviceType::nonStandardElementTypes_})
        for (const auto &[id, own] : this->*types)
            if (const auto its = counterpart(*own, this->*types, other.*types)) {
                take(own->userName, its->userName);
                if (otherHasPriority)
                    own->hidden = its->hidden;
            }
}

bool DeviceType::hasOnlyInputsOf(const DeviceType &other) const
{
    return std::ranges::all_of(standardElementTypes_, [&](const auto &entry) {
        const auto its = entryOf(other.standardElementTypes_, entry.first);
        return !entry.second->typeMatchesMask(HIDElement::Inputs) || (its && areAlike(*entry.second, *its));
    });
}

DeviceType::SortedElementTypes
DeviceType::sortedElementTypes(std::initializer_list<const ElementTypes *> sets) const
{
    using Order = bool (*)(const ElementType &, const ElementType &);
    static const std::map<QString, Order> orders = {
        {"StandardName", ElementType::compareStandardName},
        {"Cookie", ElementType::compareCookie},
        {"StandardCookieCustomName", ElementType::compareStandardCookieCustomName},
    };
    const auto preferred = orders.find(preferredSortMethod);
    const Order usual =
        isKeyboard() ? ElementType::compareStandardCookieCustomName : ElementType::compareStandardName;
    const Order isBefore = preferred == orders.end() ? usual : preferred->second;

    SortedElementTypes types;
    for (const ElementTypes *set : sets)
        std::ranges::copy(*set | std::views::values, std::back_inserter(types));
    std::ranges::stable_sort(types,
                             [&](const auto &one, const auto &other) { return isBefore(*one, *other); });
    return types;
}

DeviceType::SortedElementTypes DeviceType::listedElementTypes() const
{
    SortedElementTypes types = allElementTypes();
    std::erase_if(types, [](const auto &type) { return !type->isListed(); });
    return types;
}

bool DeviceType::containsElementType(const ElementType &elementType) const
{
    const auto isEqualToIt = [&](const ElementType &type) { return type.isEqual(elementType); };
    return findIn(standardElementTypes_, isEqualToIt) || findIn(nonStandardElementTypes_, isEqualToIt);
}

std::shared_ptr<ElementType> DeviceType::elementTypeForTypeID(qint64 typeID) const
{
    if (typeID == 0)
        return nullptr;
    return entryOf(typeID > 0 ? standardElementTypes_ : nonStandardElementTypes_, typeID);
}

std::shared_ptr<ElementType> DeviceType::standardElementTypeForCookie(quint32 cookie) const
{
    return cookie ? entryOf(standardElementTypes_, cookie) : nullptr;
}

std::shared_ptr<ElementType> DeviceType::nonStandardElementTypeForCookie(quint32 cookie) const
{
    return findIn(nonStandardElementTypes_,
                  [&](const ElementType &type) { return !type.spurious && type.cookie() == cookie; });
}

std::shared_ptr<ElementType> DeviceType::elementTypeForUsagePage(quint32 page, quint32 usage,
                                                                 bool allowNonStandard) const
{
    if (page == 0 || usage == 0)
        return nullptr;
    return findInSets(allowNonStandard, [&](const ElementType &type) {
        return type.usagePage() == page && type.usage() == usage && type.type() != HIDElementType::Collection;
    });
}

std::shared_ptr<ElementType> DeviceType::elementTypeWithName(const QString &name, bool allowNonStandard) const
{
    return findInSets(allowNonStandard, [&](const ElementType &type) { return type.name() == name; });
}

std::shared_ptr<ElementType> DeviceType::findInSets(bool allowNonStandard, const auto &isWanted) const
{
    const auto isUsable = [&](const ElementType &type) { return !type.spurious && isWanted(type); };
    const auto standard = findIn(standardElementTypes_, isUsable);
    return standard || !allowNonStandard ? standard : findIn(nonStandardElementTypes_, isUsable);
}

std::shared_ptr<ElementType> DeviceType::elementTypeForEvent(const HIDValueEvent &event) const
{
    const auto decoder =
        findIn(nonStandardElementTypes_, [&](const ElementType &type) { return type.canHandleEvent(event); });
    return decoder ? decoder : standardElementTypeForCookie(event.cookie);
}

QString DeviceType::description() const
{
    return formatted(
        "DeviceType <%p>: m:%@ um:%@ p:%@ up:%@ vid:%lu pid:%lu u:%lu:%lu mc:%u sn:%@ v:%lu t:%@ mi:%d "
        "h:%d t:%@",
        static_cast<const void *>(this), standardManufacturer(), userManufacturer, standardProduct(),
        userProduct, vendorID(), productID(), usagePage(), usage(), maxCookie(), serialNumber(), version(),
        transport(), int(multipleIndicies), int(hidden), title);
}

QString DeviceType::descriptiveLabel() const
{
    return formatted("%@ (%@) %lu:%lu:%lu:%lu (%04lX)", standardProduct(), standardManufacturer(), vendorID(),
                     productID(), usagePage(), usage(), version());
}

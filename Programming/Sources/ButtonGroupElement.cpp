#include "Programming/Sources/ButtonGroupElement.h"

#include "Basics/CorvaneUndoManager.h"
#include "Devices/Controls/HIDGroupElementValue.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Platform/Log.h"

using namespace Platform;

const NotificationName ButtonGroupElementTypeChanged{"ButtonGroupElementTypeChanged"};
const NotificationName ButtonGroupElementTypeIDArrayChanged{"ButtonGroupElementTypeIDArrayChanged"};

namespace
{

using TypeIDs = ButtonGroupElement::TypeIDs;

constexpr auto onKey = "ElementTypes";
constexpr auto offKey = "OFFElementTypes";

QVariant listOf(const TypeIDs &typeIDs) { return QVariantList(typeIDs.begin(), typeIDs.end()); }

TypeIDs typeIDsWithNumbers(const QVariant &list)
{
    TypeIDs typeIDs;
    for (const QVariant &number : list.toList()) {
        if (!isNumber(number)) {
            logNotA("object", "number");
            return {};
        }
        typeIDs << number.toLongLong();
    }
    return typeIDs;
}

/// The same buttons on a device of another type, as far as that has them.
TypeIDs counterparts(const TypeIDs &typeIDs, const DeviceType *from, const DeviceType *to)
{
    TypeIDs found;
    for (const qint64 typeID : from &&to ? typeIDs : TypeIDs()) {
        const auto button = from->elementTypeForTypeID(typeID);
        if (!button)
            continue;
        auto other = to->elementTypeForUsagePage(button->usagePage(), button->usage(), false);
        if (!other)
            other = to->elementTypeWithName(button->name(), false);
        if (other)
            found << other->typeID;
    }
    return found;
}

} // namespace

template <TypeIDs ButtonGroupElement::*list>
QVariant ButtonGroupElement::storedTypeIDs() const
{
    return listOf(this->*list);
}

template <TypeIDs ButtonGroupElement::*list>
bool ButtonGroupElement::takeTypeIDs(const QVariant &value)
{
    const TypeIDs typeIDs = typeIDsWithNumbers(value);
    return std::exchange(this->*list, typeIDs) != typeIDs;
}

const Setting ButtonGroupElement::settings[] = {
    {.key = "Logic Type",
     .property = {},
     .field = {&ButtonGroupElement::storedRule, &ButtonGroupElement::takeStoredRule},
     .reading = Reading::String},
    {.property = "Type",
     .field = &ButtonGroupElement::type_,
     .minimum = Limit{AllButtons},
     .maximum = Limit{AnyButton},
     .ownStep = true,
     .posts = &ButtonGroupElementTypeChanged},
    {.key = onKey,
     .field = {&ButtonGroupElement::storedTypeIDs<&ButtonGroupElement::onTypeIDs_>,
               &ButtonGroupElement::takeTypeIDs<&ButtonGroupElement::onTypeIDs_>},
     .reading = Reading::Array,
     .sparse = true,
     .posts = &ButtonGroupElementTypeIDArrayChanged},
    {.key = offKey,
     .field = {&ButtonGroupElement::storedTypeIDs<&ButtonGroupElement::offTypeIDs_>,
               &ButtonGroupElement::takeTypeIDs<&ButtonGroupElement::offTypeIDs_>},
     .reading = Reading::Array,
     .sparse = true,
     .posts = &ButtonGroupElementTypeIDArrayChanged},
};

const ElementClass ButtonGroupElement::classObject{"ButtonGroupElement",
                                                   SourceElement::classObject,
                                                   makeElement<ButtonGroupElement>,
                                                   {.type = "ButtonGroup",
                                                    .name = "Button Group",
                                                    .icon = "GenericDevice",
                                                    .outputs = {SourceElement::binaryOutput},
                                                    .settings = settings}};

QVariantMap ButtonGroupElement::defaultDictionaryWithSource(const HIDActivitySource &source)
{
    const VXHIDDevice &device = *source.device();
    return {{"Class", classObject.name},
            {"UserVisibleType", classObject.elementUserVisibleType()},
            {HIDDeviceVendorIDKey, device.vendorID()},
            {HIDDeviceProductIDKey, device.productID()},
            {HIDDeviceVersionKey, device.version()},
            {HIDDeviceSerialNumberKey, device.serialNumber()},
            {HIDDeviceProductKey, device.product()},
            {HIDDeviceManufacturerKey, device.manufacturer()},
            {HIDDeviceUsagePageKey, device.usagePage()},
            {HIDDeviceUsageKey, device.usage()},
            {HIDDeviceIndexKey, device.index()}};
}

bool ButtonGroupElement::takeStoredRule(const QVariant &value)
{
    type_ = value == "AND" ? AllButtons : AnyButton;
    return true;
}

bool ButtonGroupElement::readsKey(const QString &key) const
{
    return key == "ElementCriteria" || key == "Cookie Array" || SourceElement::readsKey(key);
}

/// Older documents name the buttons by their cookies, in one of two forms.
bool ButtonGroupElement::initWithDictionary(const QVariantMap &dictionary)
{
    if (!SourceElement::initWithDictionary(dictionary))
        return false;
    if (dictionary.contains(onKey))
        return true;
    const auto listFor = [&](const char *key) {
        return readValue(dictionary.value(key, QVariantList()), Reading::Array);
    };
    const QVariant criteria = listFor("ElementCriteria");
    for (const QVariant &entry : criteria.toList())
        if (const auto cookie = integerValue(entry.toMap().value(HIDElementCookieKey)))
            onTypeIDs_ << *cookie;
    if (!criteria.isValid() || !criteria.toList().isEmpty())
        return criteria.isValid();
    const QVariant cookies = listFor("Cookie Array");
    onTypeIDs_ = typeIDsWithNumbers(cookies);
    return cookies.isValid();
}

std::shared_ptr<ActivitySourceValue>
ButtonGroupElement::buildElementValue(const std::shared_ptr<HIDActivitySource> &source)
{
    const auto deviceType = KnownDevicesController::sharedController().deviceTypeForDevice(*source->device());
    const auto buttons = [&](const TypeIDs &typeIDs) {
        HIDGroupElementValue::ElementTypes types;
        for (const qint64 typeID : typeIDs)
            if (auto type = deviceType ? deviceType->elementTypeForTypeID(typeID) : nullptr)
                types.push_back(std::move(type));
        return types;
    };
    const auto value = std::make_shared<HIDGroupElementValue>(source);
    value->setRequireAllValues(type_ == AllButtons);
    value->useOnElementTypes(buttons(onTypeIDs_), buttons(offTypeIDs_));
    groupValue_ = value;
    return value;
}

void ButtonGroupElement::settingChanged(const Setting &setting)
{
    SourceElement::settingChanged(setting);
    if (setting.posts == &ButtonGroupElementTypeIDArrayChanged)
        rebind();
    else if (const auto value = groupValue_.lock())
        value->setRequireAllValues(type_ == AllButtons);
}

/// The buttons follow the block to another device.
bool ButtonGroupElement::setProperty(const QVariant &value, const QString &key)
{
    if (key == "Identity" && value.isValid()) {
        const auto next = value.value<std::shared_ptr<HIDElementIdentity>>();
        const auto kindOf = [](const auto &one) {
            const auto device = one ? one->deviceAttributes() : nullptr;
            return device ? DeviceTypesController::keyStringForDevice(*device) : QString();
        };
        if (kindOf(identity()) != kindOf(next)) {
            const auto from = identity() ? identity()->deviceType() : nullptr;
            const auto to = next ? next->deviceType() : nullptr;
            for (TypeIDs *list : {&onTypeIDs_, &offTypeIDs_})
                *list = counterparts(*list, from.get(), to.get());
        }
    }
    return SourceElement::setProperty(value, key);
}

ButtonGroupElement::RequiredState ButtonGroupElement::requiredStateForTypeID(qint64 typeID) const
{
    return onTypeIDs_.contains(typeID) ? Pressed : offTypeIDs_.contains(typeID) ? Released : Ignored;
}

void ButtonGroupElement::doRequire(const TypeIDs &typeIDs, RequiredState state)
{
    const auto changed = [&](TypeIDs list, RequiredState stateOfList) {
        list.removeIf([&](qint64 typeID) { return typeIDs.contains(typeID); });
        return listOf(state == stateOfList ? list + typeIDs : list);
    };
    const StandsAlone step;
    restoreProperties({{onKey, changed(onTypeIDs_, Pressed)}, {offKey, changed(offTypeIDs_, Released)}});
}

QStringList ButtonGroupElement::settingsLines() const
{
    return SourceElement::settingsLines()
           << (type_ == AllButtons ? localized("Type: All Buttons") : localized("Type: Any Button"))
           << localized("Number of Buttons: %d", onTypeIDs_.size());
}

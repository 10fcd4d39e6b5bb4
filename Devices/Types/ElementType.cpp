#include "Devices/Types/ElementType.h"

#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Types/DeviceType.h"
#include "Peribus/Peribus.h"
#include "Peribus/SpecialDevices.h"
#include "Platform/Log.h"
#include "Platform/TextFormat.h"

#include <QCollator>
#include <QtEndian>

#include <array>

using namespace Platform;

const NotificationName ElementPreferencesChangedNotification("ElementPreferencesChanged");

const Setting ElementType::settings[] = {
    {.key = "Version", .field = &ElementType::elementTypeVersion, .reading = Reading::UnsignedInt},
    framework<&HIDElementFields::cookie>(HIDElementCookieKey, Reading::Int, Required),
    framework<&HIDElementFields::type>(HIDElementTypeKey, Reading::Int, Required),
    framework<&HIDElementFields::usagePage>(HIDElementUsagePageKey, Reading::UnsignedInt, Required),
    framework<&HIDElementFields::usage>(HIDElementUsageKey, Reading::UnsignedInt, Required),
    framework<&HIDElementFields::name>(HIDElementNameKey, Reading::String),
    {.key = "UserElementName", .field = &ElementType::userName, .sparse = true, .maximum = longestName},
    {.key = "StandardClass", .field = &ElementType::standardClass, .sparse = true},
    {.key = "UserClass", .field = &ElementType::userClass, .sparse = true, .maximum = longestName},
    {.key = "UserScroll", .field = &ElementType::scroll, .reading = Reading::Int},
    {.key = "Spurious", .field = &ElementType::spurious, .reading = Reading::Int, .sparse = true},
    {.key = "UserHidden", .field = &ElementType::hidden, .reading = Reading::Int},
    framework<&HIDElementFields::logicalMaximum>(HIDElementMaxKey, Reading::Int),
    framework<&HIDElementFields::logicalMinimum>(HIDElementMinKey, Reading::Int),
    framework<&HIDElementFields::relative>(HIDElementRelativeKey, Reading::Int),
    framework<&HIDElementFields::size>(HIDElementSizeKey, Reading::UnsignedInt),
    {.key = "TypeID", .field = &ElementType::typeID, .reading = Reading::Int},
    {.key = "ElementBehavior", .field = &ElementType::elementTypeBehavior, .sparse = true},
    {.key = "Polling", .field = &ElementType::polling},
    {.key = "ElementType_DoubtfulKey", .field = &ElementType::doubtful, .sparse = true},
};

const HolderClass ElementType::classObject{"ElementType", &PropertyHolder::classObject, make<ElementType>,
                                           settings};

std::shared_ptr<ElementType> ElementType::withElement(const HIDElement &element)
{
    const auto type = std::make_shared<ElementType>();
    const std::shared_ptr<HIDDevice> device = element.device();
    const quint32 page = element.usagePage();
    const quint32 usage = element.usage();
    type->fields_ = element.fields();
    type->typeID = element.cookie();
    const bool isVirtual = device && isCorvaneVirtualDevice(*device);
    type->doubtful = !isVirtual && Peribus::isDoubtfulUsagePage(page, usage);
    type->spurious = Peribus::isSpuriousUsagePage(page, usage);

    // What a mouse is moved with all the time must not scroll the editor.
    const bool isPan = page == 0x0C && usage == 0x238;
    type->scroll = !(device && device->isMouse() &&
                     (element.isAxis() || element.isButton() || element.isWheel() || isPan));

    const bool isCertain = (page == 9 && usage != 0) || (page == 8 && element.size() == 1) || element.isHat();
    if (isCertain || element.hidUsageType() == HIDUsageType::Known)
        type->standardClass = ::standardClass(element);
    else
        type->spurious = true;
    const bool isRareLED = page == 8 && (usage < 1 || usage > 3);
    const bool isPenNear = isVirtual && page == 0x0D && usage == 0x32; // it always is
    type->hidden = type->standardClass.isEmpty() || isRareLED || isPenNear;
    return type;
}

std::shared_ptr<ElementType> ElementType::withSpecialControl(const SpecialControl &control)
{
    static constexpr const char *classes[] = {"LEDElement", "BooleanFeatureElement", "NumberFeatureElement",
                                              "RGBFeatureElement"};
    const auto type = std::make_shared<ElementType>();
    type->fields_ = control.fields;
    type->typeID = type->cookie();
    type->standardClass = classes[control.kind];
    type->elementTypeVersion = DeviceType::currentVersion;
    return type;
}

std::shared_ptr<ElementType> ElementType::elementTypeWithDictionary(const QVariantMap &dictionary)
{
    const auto isThere = [&](const Setting &setting) { return dictionary.contains(setting.key); };
    for (const HolderClass *decoder :
         {&ArrayValueElementType::classObject, &BitMaskValueElementType::classObject,
          &OffsetIntValueElementType::classObject}) {
        if (!std::ranges::all_of(decoder->settings, isThere))
            continue;
        const auto type = std::static_pointer_cast<ElementType>(decoder->make());
        if (type->initWithDictionary(dictionary))
            return type;
    }
    const auto type = std::make_shared<ElementType>();
    return type->initWithDictionary(dictionary) ? type : nullptr;
}

bool ElementType::initWithDictionary(const QVariantMap &dictionary)
{
    hidden = !dictionary.contains("StandardClass");
    if (!PropertyHolder::initWithDictionary(dictionary))
        return false;
    if (!dictionary.contains("TypeID"))
        typeID = qint32(cookie()); // as it will be read from its own key
    // Older releases offered controls that have no name.
    if (elementTypeVersion <= 409 && isStandard() && hidUsageType() != HIDUsageType::Known)
        hidden = true;
    return true;
}

QVariantMap ElementType::dictRepresentation() const
{
    QVariantMap dictionary = PropertyHolder::dictRepresentation();
    dictionary.insert("Version", DeviceType::currentVersion);
    return dictionary;
}

std::shared_ptr<ElementType> ElementType::copy() const
{
    auto copy = copyAs<ElementType>();
    copy->deviceType = deviceType;
    return copy;
}

bool ElementType::isEqual(const DeviceTypeRecord &other) const
{
    return DeviceTypeRecord::isEqual(other) && device() == other.device();
}

std::shared_ptr<ElementType> ElementType::elementTypeByMergingElementType(const ElementType &other,
                                                                          bool otherHasPriority) const
{
    auto merged = copy();
    merged->elementTypeVersion = DeviceType::currentVersion;
    merged->spurious = other.spurious;
    merged->doubtful = other.doubtful;
    if (otherHasPriority) {
        merged->fields_ = other.fields_;
        merged->fields_.cookie = cookie();
        merged->fields_.name = standardName();
        merged->elementTypeVersion = other.elementTypeVersion;
        merged->hidden = other.hidden;
        merged->scroll = other.scroll;
        merged->polling = other.polling;
    }
    takeUnlessEmpty(merged->fields_.name, other.standardName());
    takeUnlessEmpty(merged->userName, other.userName);
    takeUnlessEmpty(merged->standardClass, other.standardClass);
    takeUnlessEmpty(merged->userClass, other.userClass);
    return merged;
}

std::shared_ptr<HIDDevice> ElementType::device() const { return deviceType.lock(); }

bool ElementType::isListed() const
{
    if (spurious || doubtful || className().isEmpty() || className() == "UnknownElement")
        return false;
    if (!isStandard() || hidUsageType() == HIDUsageType::Known)
        return true;
    // The lights and settings that we know of a device have usages of our own, which no table names.
    const auto owner = deviceType.lock();
    return owner && hasSpecialControl(owner->fields(), cookie());
}

bool ElementType::canHandleEvent(const HIDValueEvent &event) const
{
    return !spurious && !hidden && !doubtful && event.cookie == cookie() && valueFromEvent(event) != 0;
}

bool ElementType::compareCookie(const ElementType &one, const ElementType &other)
{
    const auto rank = [](const ElementType &type) {
        return std::tuple(type.cookie(), type.max(), std::abs(type.typeID));
    };
    return rank(one) < rank(other);
}

bool ElementType::compareStandardName(const ElementType &one, const ElementType &other)
{
    static const QCollator collator = [] {
        QCollator result(QLocale::English);
        result.setNumericMode(true);
        result.setCaseSensitivity(Qt::CaseInsensitive);
        return result;
    }();
    const auto isLED = [](const ElementType &type) { return type.className() == "LEDElement"; };
    if (isLED(one) != isLED(other))
        return isLED(other);
    return collator.compare(one.standardName(), other.standardName()) < 0;
}

bool ElementType::compareStandardCookieCustomName(const ElementType &one, const ElementType &other)
{
    if (one.isStandard() != other.isStandard())
        return one.isStandard();
    return one.isStandard() ? compareCookie(one, other) : compareStandardName(one, other);
}

QString ElementType::description() const
{
    return formatted(
        "ElementType: c:%u u:%lu:%lu t:%u n:%@ un:%@ c:%@ uc:%@ m:%ld/%ld s:%lu r:%hhd h:%hhd s:%hhd "
        "x:%hhd d:%hhd p:%hhd id:%ld d:%p",
        cookie(), usagePage(), usage(), quint32(type()), standardName(), userName, standardClass, userClass,
        min(), max(), size(), int(relative()), int(hidden), int(scroll), int(spurious), int(doubtful),
        int(polling), typeID, static_cast<const void *>(device().get()));
}

namespace
{

using Bytes = std::span<const quint8>;

/// The bytes of an event's value. Those of an integer are in the order that is asked for.
class EventBytes
{
public:
    EventBytes(const HIDValueEvent &event, QSysInfo::Endian order)
    {
        if (!event.bytes.isEmpty())
            bytes_ = {reinterpret_cast<const quint8 *>(event.bytes.constData()), size_t(event.bytes.size())};
        else if (order == QSysInfo::BigEndian)
            qToBigEndian(event.integer, integer_.data());
        else
            qToLittleEndian(event.integer, integer_.data());
    }
    EventBytes(const EventBytes &) = delete;
    EventBytes &operator=(const EventBytes &) = delete;

    Bytes operator*() const { return bytes_; }

private:
    std::array<quint8, 4> integer_;
    Bytes bytes_ = integer_;
};

quint64 numberIn(Bytes bytes, bool isBigEndian)
{
    quint64 number = 0;
    for (size_t at = 0; at < bytes.size(); ++at)
        number = number << 8 | bytes[isBigEndian ? at : bytes.size() - 1 - at];
    return number;
}

} // namespace

const Setting ArrayValueElementType::settings[] = {
    {.key = "ArrayElementSize",
     .field = &ArrayValueElementType::arrayElementSize,
     .reading = Reading::UnsignedInt,
     .required = true},
    {.key = "RequisiteValue",
     .field = &ArrayValueElementType::requisiteValue,
     .reading = Reading::Int,
     .required = true},
};

const HolderClass ArrayValueElementType::classObject{"ArrayValueElementType", &ElementType::classObject,
                                                     make<ArrayValueElementType>, settings};

qint64 ArrayValueElementType::valueFromEvent(const HIDValueEvent &event) const
{
    if (arrayElementSize != 8 && arrayElementSize != 16 && arrayElementSize != 32)
        return 0;
    const EventBytes bytes(event, QSysInfo::LittleEndian);
    const quint64 wanted = quint64(requisiteValue) & ((quint64(1) << arrayElementSize) - 1);
    const size_t length = arrayElementSize / 8;
    for (Bytes rest = *bytes; rest.size() >= length; rest = rest.subspan(length))
        if (numberIn(rest.first(length), false) == wanted)
            return 1;
    return 0;
}

QString ArrayValueElementType::description() const
{
    return formatted("%@ ArrayValueElementType:{ s:%lu v:%ld }", ElementType::description(), arrayElementSize,
                     requisiteValue);
}

const Setting BitMaskValueElementType::settings[] = {
    {.key = "MaskData", .field = &BitMaskValueElementType::maskData, .required = true},
    {.key = "ValueData", .field = &BitMaskValueElementType::valueData, .required = true},
};

const HolderClass BitMaskValueElementType::classObject{"BitMaskValueElementType", &ElementType::classObject,
                                                       make<BitMaskValueElementType>, settings};

/// Bytes that the event or the mask doesn't have are not compared.
qint64 BitMaskValueElementType::valueFromEvent(const HIDValueEvent &event) const
{
    const EventBytes bytes(event, QSysInfo::BigEndian);
    const size_t length = std::min({(*bytes).size(), size_t(maskData.size()), size_t(valueData.size())});
    for (size_t at = 0; at < length; ++at)
        if (((*bytes)[at] & quint8(maskData[at])) != quint8(valueData[at]))
            return 0;
    return 1;
}

QString BitMaskValueElementType::description() const
{
    return formatted("%@ BitMaskValueElementType:{ m:%@ v:%@ }", ElementType::description(),
                     QString(maskData.toHex()), QString(valueData.toHex()));
}

const Setting OffsetIntValueElementType::settings[] = {
    {.key = "BigEndian",
     .field = &OffsetIntValueElementType::bigEndian,
     .reading = Reading::Int,
     .required = true},
    {.key = "Offset",
     .field = &OffsetIntValueElementType::offset,
     .reading = Reading::UnsignedInt,
     .required = true},
    {.key = "Signed",
     .field = &OffsetIntValueElementType::signedValue,
     .reading = Reading::Int,
     .required = true},
    {.key = "Size",
     .field = &OffsetIntValueElementType::intSize,
     .reading = Reading::UnsignedInt,
     .required = true},
};

const HolderClass OffsetIntValueElementType::classObject{
    "OffsetIntValueElementType", &ElementType::classObject, make<OffsetIntValueElementType>, settings};

bool OffsetIntValueElementType::initWithDictionary(const QVariantMap &dictionary)
{
    if (!ElementType::initWithDictionary(dictionary))
        return false;
    if (offset % 4 != 0)
        return logFailed("_offset % 8 == 0 || _offset % 8 == 4");
    if (intSize != 4 && intSize != 8 && intSize != 16 && intSize != 32)
        return logFailed("_intSize == 4 || _intSize == 8 || _intSize == 16 || _intSize == 32");
    return true;
}

/// 0 when the event is too short for the number.
qint64 OffsetIntValueElementType::valueFromEvent(const HIDValueEvent &event) const
{
    const EventBytes bytes(event, QSysInfo::BigEndian);
    const size_t length = intSize == 4 ? 1 : intSize / 8;
    if (length < 1 || length > 4 || offset / 8 + length > (*bytes).size())
        return 0;
    quint64 number = numberIn((*bytes).subspan(offset / 8, length), bigEndian);
    if (intSize == 4)
        number = offset % 8 == 0 ? number >> 4 : number & 0xF;
    const qint64 range = qint64(1) << intSize;
    return signedValue && qint64(number) >= range / 2 ? qint64(number) - range : qint64(number);
}

QString OffsetIntValueElementType::description() const
{
    return formatted("%@ OffsetIntValueElementType:{ o:%lu s:%@ s:%lu e:%@ }", ElementType::description(),
                     offset, signedValue ? "Y" : "N", intSize, bigEndian ? "be" : "le");
}

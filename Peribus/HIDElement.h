#pragma once

#include "Peribus/HIDNameFinder.h"

#include "Platform/HID/HID.h"

#include <memory>

class HIDDevice;

struct HIDElementFields : Platform::HIDElementInfo {
    QString name = "";
};

/// Which control of a device it is. Elements of attached devices, records of elements and element types
/// answer this alike.
class HIDElement
{
public:
    virtual ~HIDElement() = default;

    /// Fields in the masks of `matches`.
    enum Field : quint32 {
        Cookie = 0x001,
        Max = 0x002,
        Min = 0x004,
        Name = 0x008,
        Relative = 0x010,
        Size = 0x020,
        Type = 0x040,
        UsagePage = 0x080,
        Usage = 0x100
    };

    /// Masks of element types.
    enum TypeMask : quint32 {
        Inputs = 0x02,
        Outputs = 0x04,
        Features = 0x08,
        Collections = 0x10,
        AllTypes = 0x1E
    };
    static quint32 convertElementTypeToMask(Platform::HIDElementType type);
    bool typeMatchesMask(quint32 mask) const { return convertElementTypeToMask(type()) & mask; }

    quint32 cookie() const { return fields_.cookie; }
    qint64 max() const { return fields_.logicalMaximum; }
    qint64 min() const { return fields_.logicalMinimum; }
    /// What to call it; `fields` has the name that the device or its usage gives.
    virtual const QString &name() const { return fields_.name; }
    bool relative() const { return fields_.relative; }
    quint32 size() const { return fields_.size; } ///< bits
    Platform::HIDElementType type() const { return fields_.type; }
    quint32 usagePage() const { return fields_.usagePage; }
    quint32 usage() const { return fields_.usage; }
    const HIDElementFields &fields() const { return fields_; }
    /// The device that has it; null when it is gone or not recorded.
    virtual std::shared_ptr<HIDDevice> device() const = 0;

    bool isButton() const { return usagePage() == 0x09; }
    bool isAxis() const { return isDesktopUsage(0x30, 0x35); }
    bool isXOrY() const { return isDesktopUsage(0x30, 0x31); }
    bool isSlider() const { return isDesktopUsage(0x36, 0x36); }
    bool isDial() const { return isDesktopUsage(0x37, 0x37); }
    bool isWheel() const { return isDesktopUsage(0x38, 0x38); }
    bool isHat() const { return isDesktopUsage(0x39, 0x39); }
    bool isVector() const { return isDesktopUsage(0x40, 0x46); }
    HIDUsageType hidUsageType() const;

    /// Whether the fields of the mask are equal.
    bool matches(const HIDElement &other, quint32 fields) const;
    /// Whether the dictionary says something of type, usage page, usage or cookie and all that it says holds.
    bool matchesCriteria(const QVariantMap &criteria) const;

    /// Usage page and usage: "9:1".
    QString descriptorString() const;

protected:
    HIDElement() = default;
    explicit HIDElement(const HIDElementFields &fields) : fields_(fields) {}

    /// Takes the fields that the dictionary has and answers their bits, or nothing when one is of the wrong
    /// kind.
    static std::optional<quint32> readFields(HIDElementFields &fields, const QVariantMap &dictionary);
    static void writeFields(const HIDElementFields &fields, QVariantMap &dictionary);

    HIDElementFields fields_;

private:
    bool isDesktopUsage(quint32 first, quint32 last) const
    {
        return usagePage() == 0x01 && usage() >= first && usage() <= last;
    }
};

/// Keys of criteria and of stored records.
inline constexpr auto HIDElementCookieKey = "HIDElementCookie";
inline constexpr auto HIDElementMaxKey = "HIDElementMaxValue";
inline constexpr auto HIDElementMinKey = "HIDElementMinValue";
inline constexpr auto HIDElementNameKey = "HIDElementName";
inline constexpr auto HIDElementRelativeKey = "HIDElementRelativeValue";
inline constexpr auto HIDElementSizeKey = "HIDElementSize";
inline constexpr auto HIDElementTypeKey = "HIDElementType";
inline constexpr auto HIDElementUsageKey = "HIDElementUsage";
inline constexpr auto HIDElementUsagePageKey = "HIDElementUsagePage";
inline constexpr auto HIDElementAttributesKey = "HIDElementAttributes";

#pragma once

#include <QVariant>

#include <optional>

struct HIDDeviceFields {
    quint32 vendorID = 0;
    quint32 productID = 0;
    quint32 version = 0;
    quint32 usagePage = 0; ///< the primary usage
    quint32 usage = 0;
    quint32 locationID = 0;
    quint32 index = 0;
    quint32 maxCookie = 0;
    QString manufacturer = "";
    QString product = "";
    QString serialNumber = "";
    QString transport = "";
    QString bundleID; ///< only in records that come from elsewhere
};

/// Which device it is. Devices that are attached, records of devices and device types answer this alike.
class HIDDevice
{
public:
    virtual ~HIDDevice() = default;

    /// Fields in the masks of `matches`. The numbers are in stored settings.
    enum Field : quint32 {
        Index = 0x001,
        LocationID = 0x002,
        Manufacturer = 0x004,
        MaxCookie = 0x008,
        ProductID = 0x010,
        Product = 0x020,
        SerialNumber = 0x040,
        Transport = 0x080,
        Usage = 0x100,
        UsagePage = 0x200,
        VendorID = 0x400,
        Version = 0x800,
        BundleID = 0x1000,
        Kind = VendorID | ProductID | UsagePage | Usage
    };

    quint32 vendorID() const { return fields_.vendorID; }
    quint32 productID() const { return fields_.productID; }
    quint32 version() const { return fields_.version; }
    quint32 usagePage() const { return fields_.usagePage; }
    quint32 usage() const { return fields_.usage; }
    quint32 locationID() const { return fields_.locationID; }
    /// 0 for the only device of its kind, else 1, 2, 3 and so on among identical devices.
    quint32 index() const { return fields_.index; }
    /// The highest cookie of the elements built so far.
    quint32 maxCookie() const { return fields_.maxCookie; }
    /// What to call its maker and it; `fields` has the names that the device itself gives.
    virtual const QString &manufacturer() const { return fields_.manufacturer; }
    virtual const QString &product() const { return fields_.product; }
    const QString &serialNumber() const { return fields_.serialNumber; }
    const QString &transport() const { return fields_.transport; }
    const QString &bundleID() const { return fields_.bundleID; }
    const HIDDeviceFields &fields() const { return fields_; }

    /// Whether the device says that it is such a thing: by its primary usage, or by any when it is attached.
    virtual bool hasUsage(quint32 page, quint32 usage) const;
    bool isPointer() const { return hasUsage(0x01, 0x01); }
    bool isMouse() const { return hasUsage(0x01, 0x02); }
    bool isJoystick() const { return hasUsage(0x01, 0x04); }
    bool isGamePad() const { return hasUsage(0x01, 0x05); }
    bool isKeyboard() const { return hasUsage(0x01, 0x06); }
    bool isKeypad() const { return hasUsage(0x01, 0x07); }
    bool isMultiAxisController() const { return hasUsage(0x01, 0x08); }
    bool isSystemControl() const { return hasUsage(0x01, 0x80); }
    bool isConsumerControl() const { return hasUsage(0x0C, 0x01); }

    bool isUSBDevice() const;
    bool isADBDevice() const;
    bool isBluetoothDevice() const;
    bool isVirtualDevice() const { return transport().isEmpty(); }

    /// Whether the fields of the mask are equal. The indexes 0 and 1 are, and a usage or usage page of 0 on
    /// the other side stands for any.
    bool matches(const HIDDevice &other, quint32 fields) const;
    /// Whether the dictionary, whose keys are those below, says something of devices and all that it says
    /// holds.
    bool matchesCriteria(const QVariantMap &criteria) const;
    /// Same vendor, product and usage, none standing for any. This is what makes device records equal.
    bool isSameKindAs(const HIDDevice &other) const;

    /// Vendor, product, usage page and usage: "1523:1089:12:1".
    QString descriptorString() const;

protected:
    HIDDevice() = default;
    explicit HIDDevice(const HIDDeviceFields &fields) : fields_(fields) {}

    /// Takes the fields that the dictionary has and answers their bits, or nothing when one is of the wrong
    /// kind.
    static std::optional<quint32> readFields(HIDDeviceFields &fields, const QVariantMap &dictionary);
    static void writeFields(const HIDDeviceFields &fields, QVariantMap &dictionary);

    HIDDeviceFields fields_;
};

inline constexpr auto HIDDeviceUSBTransport = "USB";
inline constexpr auto HIDDeviceADBTransport = "ADB";
inline constexpr auto HIDDeviceBluetoothTransport = "Bluetooth";
inline constexpr auto HIDDeviceBLETransport1 = "Bluetooth Low Energy";
inline constexpr auto HIDDeviceBLETransport2 = "BluetoothLowEnergy";

/// Keys of criteria and of stored records.
inline constexpr auto HIDDeviceVendorIDKey = "HIDDeviceVendorID";
inline constexpr auto HIDDeviceProductIDKey = "HIDDeviceProductID";
inline constexpr auto HIDDeviceVersionKey = "HIDDeviceVersion";
inline constexpr auto HIDDeviceLocationIDKey = "HIDDeviceLocationID";
inline constexpr auto HIDDeviceUsagePageKey = "HIDDeviceUsagePage";
inline constexpr auto HIDDeviceUsageKey = "HIDDeviceUsage";
inline constexpr auto HIDDeviceSerialNumberKey = "HIDDeviceSerialNumber";
inline constexpr auto HIDDeviceTransportKey = "HIDDeviceTransport";
inline constexpr auto HIDDeviceManufacturerKey = "HIDDeviceManufacturer";
inline constexpr auto HIDDeviceProductKey = "HIDDeviceProduct";
inline constexpr auto HIDDeviceIndexKey = "HIDDeviceIndex";
inline constexpr auto HIDDeviceMaxCookieKey = "HIDDeviceMaxCookie";
inline constexpr auto HIDDeviceAttributesKey = "HIDDeviceAttributes";

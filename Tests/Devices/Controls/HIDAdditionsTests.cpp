#include "Devices/Controls/HIDAdditions.h"

#include "Devices/Controls/AttributesAdditions.h"
#include "Devices/Types/DeviceType.h"
#include "Platform/Log.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

TEST(HIDAdditions, KnowVirtualDevicesOfTheProgramming)
{
    struct Case {
        const char *manufacturer;
        quint32 productID;
        const char *serialNumber;
        bool isVirtual;
    };
    for (const Case &one : {Case{"Halvex", 0x1234, "FF", true},
                            {"Halvex", 0x1234, "", false},
                            {"Halvex", 0x1235, "FF", false},
                            {"halvex", 0x1234, "FF", false}}) {
        const HIDDeviceAttributes device({.vendorID = 0x1234,
                                          .productID = one.productID,
                                          .manufacturer = one.manufacturer,
                                          .serialNumber = one.serialNumber,
                                          .bundleID = {}});
        EXPECT_EQ(isCorvaneVirtualDevice(device), one.isVirtual);
    }
    const auto type = DeviceType::withDictionary({{HIDDeviceManufacturerKey, "Halvex"},
                                                  {"UserDeviceManufacturer", "Me"},
                                                  {HIDDeviceSerialNumberKey, "FF"},
                                                  {HIDDeviceVendorIDKey, 0},
                                                  {HIDDeviceProductIDKey, 0},
                                                  {HIDDeviceUsagePageKey, 1},
                                                  {HIDDeviceUsageKey, 2},
                                                  {HIDDeviceMaxCookieKey, 0},
                                                  {HIDElementCookieKey, QVariantMap()}},
                                                 450);
    EXPECT_TRUE(isCorvaneVirtualDevice(*type));
}

TEST(HIDAdditions, ChooseTheBlockForAnElement)
{
    struct Case {
        quint32 page;
        quint32 usage;
        HIDElementType type;
        quint32 size;
        qint32 max;
        const char *name;
    };
    const Case cases[] = {
        {1, 0x39, HIDElementType::Output, 4, 8, "HatswitchElement"},
        {8, 2, HIDElementType::Output, 1, 1, "LEDElement"},
        {8, 2, HIDElementType::Output, 8, 255, ""},
        {9, 1, HIDElementType::Output, 8, 255, "ButtonElement"},
        {7, 4, HIDElementType::Button, 8, 1, "ButtonElement"},
        {12, 0xCD, HIDElementType::Misc, 1, 7, "ButtonElement"},
        {1, 0x36, HIDElementType::Misc, 16, 1023, "AxisElement"},
        {1, 0x36, HIDElementType::Feature, 16, 1023, ""},
        {0xFF00, 1, HIDElementType::Misc, 64, 255, ""},
    };
    for (const Case &one : cases) {
        HIDElementFields fields;
        fields.usagePage = one.page;
        fields.usage = one.usage;
        fields.type = one.type;
        fields.size = one.size;
        fields.logicalMaximum = one.max;
        EXPECT_EQ(standardClass(HIDElementAttributes(fields)), one.name) << one.page << ":" << one.usage;
    }
}

const QVariantMap deviceDescriptor = {{HIDDeviceVendorIDKey, 1523}, {HIDDeviceProductIDKey, 1089}};
const QVariantMap elementDescriptor = {{HIDElementCookieKey, 7},
                                       {HIDElementTypeKey, 2},
                                       {HIDElementUsagePageKey, 9},
                                       {HIDElementUsageKey, 3},
                                       {"Size", 1},
                                       {"HIDDeviceDescriptor", deviceDescriptor}};

QVariantMap with(QVariantMap dictionary, const QString &key, const QVariant &value)
{
    dictionary[key] = value;
    return dictionary;
}

TEST(Descriptors, GiveRecordsOfDevices)
{
    const QVariantMap plain = with(deviceDescriptor, HIDDeviceMaxCookieKey, 0);
    EXPECT_EQ(deviceAttributesDictionaryWithDescriptor(deviceDescriptor), plain);
    const QVariantMap numbered = {{HIDDeviceSerialNumberKey, "old"}, {"CVDIdentifier", "255"}};
    QVariantMap descriptor = deviceDescriptor;
    descriptor.insert(numbered);
    EXPECT_EQ(deviceAttributesDictionaryWithDescriptor(descriptor),
              with(plain, HIDDeviceSerialNumberKey, "FF"));

    LogCapture log;
    EXPECT_TRUE(deviceAttributesDictionaryWithDescriptor({{HIDDeviceProductIDKey, 1}}).isEmpty());
    EXPECT_TRUE(
        deviceAttributesDictionaryWithDescriptor(with(plain, "CVDIdentifier", QVariantList())).isEmpty());
    EXPECT_THAT(log.messages(), ElementsAre("HIDDeviceVendorID is nil",
                                            "object does not respond to vxwElementIdentifierValue"));
}

TEST(Descriptors, GiveRecordsOfElements)
{
    const auto record = HIDElementAttributes::attributesWithDictionary(
        elementAttributesDictionaryWithDescriptor(elementDescriptor));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->cookie(), 7);
    EXPECT_EQ(record->size(), 1);
    EXPECT_EQ(record->max(), 0);
    EXPECT_EQ(record->deviceAttributes()->productID(), 1089);

    LogCapture log;
    const QVariantMap withoutDevice = elementAttributesDictionaryWithDescriptor(
        with(elementDescriptor, "HIDDeviceDescriptor", QVariantMap()));
    EXPECT_EQ(withoutDevice.value(HIDDeviceAttributesKey), QVariantMap());
    EXPECT_EQ(withoutDevice.value(HIDElementCookieKey), 7);
    EXPECT_TRUE(
        elementAttributesDictionaryWithDescriptor(with(elementDescriptor, HIDElementNameKey, 5)).isEmpty());
    EXPECT_THAT(log.messages(), ElementsAre("HIDDeviceProductID is nil", "object is not a text"));
}

} // namespace

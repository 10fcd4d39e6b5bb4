#include "Devices/Types/DeviceType.h"

#include "Peribus/Peribus.h"
#include "Platform/Log.h"
#include "Support/HIDModels.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

QVariantMap control(int cookie, const QVariantMap &more = {})
{
    QVariantMap dictionary = {{HIDElementCookieKey, cookie},
                              {HIDElementTypeKey, 2},
                              {HIDElementUsagePageKey, 9},
                              {HIDElementUsageKey, cookie},
                              {HIDElementNameKey, QString("Button %1").arg(cookie)},
                              {"StandardClass", "ButtonElement"},
                              {"Version", 450}};
    dictionary.insert(more);
    return dictionary;
}

/// A key of a keypad that tells its pressed keys by numbers in the value of cookie 4.
QVariantMap key(int typeID, int value)
{
    return control(4, {{"TypeID", typeID},
                       {HIDElementNameKey, QString("Key %1").arg(value)},
                       {"ArrayElementSize", 8},
                       {"RequisiteValue", value}});
}

std::shared_ptr<DeviceType> read(const QVariantMap &more = {},
                                 const HolderClass &kind = DeviceType::classObject)
{
    QVariantMap dictionary = {
        {HIDDeviceManufacturerKey, "Testwerk"},
        {HIDDeviceProductKey, "Keypad"},
        {HIDDeviceVendorIDKey, 1523},
        {HIDDeviceProductIDKey, "1029"},
        {HIDDeviceUsagePageKey, 12},
        {HIDDeviceUsageKey, 1},
        {HIDDeviceMaxCookieKey, 20},
        {HIDElementCookieKey, QVariantMap{{"a", control(4)}, {"b", control(7)}, {"c", "no control"}}},
        {"NonStandardCookies", QVariantMap{{"-1", key(-1, 10)}, {"-2", key(-2, 11)}}},
    };
    dictionary.insert(more);
    return DeviceType::withDictionary(dictionary, 410, kind);
}

std::vector<std::string> names(const DeviceType::SortedElementTypes &types)
{
    std::vector<std::string> result;
    for (const auto &type : types)
        result.push_back(type->name().toStdString());
    return result;
}

HIDValueEvent event(quint32 cookie, qint32 value) { return {{.cookie = cookie, .integer = value}}; }

class AttachedDeviceTypeTest : public testing::Test
{
protected:
    std::shared_ptr<VXHIDDevice> attach(const HIDModel &model)
    {
        Peribus::sharedManager();
        hid_ = std::make_unique<SimulatedHID>(testMachine(), model);
        hid_->attach();
        testMachine().settle();
        return Peribus::sharedManager().devices().back();
    }

    std::unique_ptr<SimulatedHID> hid_;
};

TEST_F(AttachedDeviceTypeTest, LearnsADevice)
{
    const auto mouse = attach(HIDModels::mouse());
    const auto type = DeviceType::withDevice(*mouse);
    EXPECT_EQ(type->product(), "Mouse");
    EXPECT_TRUE(type->isUSBDevice());
    EXPECT_EQ(type->maxCookie(), mouse->maxCookie());
    EXPECT_EQ(type->locationID(), 0);

    const auto x = type->elementTypeForUsagePage(1, 0x30, false);
    const auto button = type->elementTypeForUsagePage(9, 1, false);
    ASSERT_TRUE(x && button);
    EXPECT_EQ(x->className(), "AxisElement");
    EXPECT_EQ(button->className(), "ButtonElement");
    EXPECT_FALSE(x->scroll || button->scroll || x->hidden || button->hidden);
    EXPECT_EQ(x->device(), type);
}

TEST_F(AttachedDeviceTypeTest, KeepsWhatTheUserMadeOfItsControls)
{
    const auto keyboard = attach(HIDModels::keyboard());
    const auto type = DeviceType::withDevice(*keyboard);
    const auto capsLock = type->elementTypeForUsagePage(8, 2, false);
    const auto compose = type->elementTypeForUsagePage(8, 4, false);
    ASSERT_TRUE(capsLock && compose);
    EXPECT_EQ(capsLock->className(), "LEDElement");
    EXPECT_FALSE(capsLock->hidden);
    EXPECT_TRUE(compose->hidden);

    capsLock->userName = "Lamp";
    compose->hidden = false;
    type->updateFromDevice(*keyboard);
    EXPECT_EQ(type->elementTypeForUsagePage(8, 2, false)->name(), "Lamp");
    EXPECT_FALSE(type->elementTypeForUsagePage(8, 4, false)->hidden);
}

TEST(DeviceType, SurvivesItsDictionary)
{
    const auto type = read({{"MultipleIndicies", 0}, {"UserTitle", ""}, {"UserDeviceProduct", "Desk"}});
    ASSERT_TRUE(type);
    EXPECT_EQ(type->descriptorString(), "1523:1029:12:1");
    EXPECT_EQ(type->deviceTypeVersion, 410);
    EXPECT_EQ(type->title, "<Automatic>");
    EXPECT_EQ(type->product(), "Desk");
    EXPECT_EQ(type->standardProduct(), "Keypad");

    const QVariantMap stored = type->dictRepresentation();
    EXPECT_EQ(stored["Version"], 450);
    EXPECT_EQ(stored["UserTitle"], "<Automatic>");
    EXPECT_THAT(stored[HIDElementCookieKey].toMap().keys(), ElementsAre("4", "7"));
    for (const char *absent : {"MultipleIndicies", "UserHidden", "ClassName", HIDDeviceSerialNumberKey})
        EXPECT_FALSE(stored.contains(absent));
    EXPECT_EQ(DeviceType::withDictionary(stored, 0)->dictRepresentation(), stored);
    EXPECT_EQ(type->copy()->dictRepresentation(), stored);
}

TEST(DeviceType, RefusesBadDictionaries)
{
    LogCapture log;
    for (const QVariantMap &bad : {QVariantMap{{HIDDeviceVendorIDKey, QVariantList()}},
                                   {{HIDDeviceManufacturerKey, 7}},
                                   {{HIDElementCookieKey, QVariantList()}}})
        EXPECT_FALSE(read(bad));
    EXPECT_FALSE(DeviceType::withDictionary({}, 410));
    EXPECT_THAT(log.messages(), ElementsAre("object does not respond to intValue", "object is not a text",
                                            "object is not a dictionary", "HIDDeviceMaxCookie is nil"));
}

TEST(DeviceType, FindsItsControls)
{
    const auto type = read();
    EXPECT_FALSE(type->elementTypeForTypeID(0));
    EXPECT_EQ(type->elementTypeForTypeID(7)->name(), "Button 7");
    EXPECT_EQ(type->elementTypeForTypeID(-2)->name(), "Key 11");
    EXPECT_FALSE(type->elementTypeForTypeID(8));
    EXPECT_EQ(type->elementTypeForUsagePage(9, 7, false)->cookie(), 7);
    EXPECT_FALSE(type->elementTypeForUsagePage(9, 0, true));
    EXPECT_FALSE(type->elementTypeWithName("Key 10", false));
    EXPECT_EQ(type->elementTypeWithName("Key 10", true)->typeID, -1);
    EXPECT_EQ(type->nonStandardElementTypeForCookie(4)->cookie(), 4);

    EXPECT_EQ(type->elementTypeForEvent(event(4, 11))->name(), "Key 11");
    EXPECT_EQ(type->elementTypeForEvent(event(4, 12))->name(), "Button 4");
    EXPECT_FALSE(type->elementTypeForEvent(event(5, 1)));

    type->elementTypeForTypeID(7)->spurious = true;
    EXPECT_FALSE(type->elementTypeForUsagePage(9, 7, true));
    EXPECT_TRUE(type->containsElementType(*type->elementTypeForTypeID(7)->copy()));
    EXPECT_FALSE(type->containsElementType(*read()->elementTypeForTypeID(7)));
}

TEST(DeviceType, SortsItsControlsAsItPrefers)
{
    const auto type = read();
    EXPECT_THAT(names(type->allElementTypes()), ElementsAre("Button 4", "Button 7", "Key 10", "Key 11"));
    type->preferredSortMethod = "Cookie";
    EXPECT_THAT(names(type->allElementTypes()), ElementsAre("Key 10", "Key 11", "Button 4", "Button 7"));
}

TEST(DeviceType, MergesAndDropsControlsThatTheOtherLacks)
{
    const auto own = read({{"UserTitle", "Mine"}, {"UserDeviceProduct", "Desk"}});
    own->elementTypeForTypeID(7)->userName = "Fire";
    own->elementTypeForTypeID(-1)->userName = "Jump";
    const auto other = read({{HIDElementCookieKey, QVariantMap{{"7", control(7)}, {"8", control(8)}}},
                             {"NonStandardCookies", QVariantMap{{"-1", key(-1, 20)}}},
                             {"CoordinatorClass", "LeopardDeviceCoordinator"},
                             {"UserHidden", true}});
    const auto merged = own->deviceTypeByMergingDeviceType(*other, false);
    EXPECT_EQ(merged->title, "<Automatic>");
    EXPECT_EQ(merged->product(), "Desk");
    EXPECT_EQ(merged->coordinatorClass, "LeopardDeviceCoordinator");
    EXPECT_EQ(merged->deviceTypeVersion, 450);
    EXPECT_FALSE(merged->hidden);
    EXPECT_THAT(names(merged->allElementTypes()), ElementsAre("Fire", "Button 8", "Jump"));
    EXPECT_EQ(merged->elementTypeForEvent(event(4, 20))->device(), merged);
    EXPECT_TRUE(own->deviceTypeByMergingDeviceType(*other, true)->hidden);
    EXPECT_EQ(own->deviceTypeByMergingDeviceType(*own, true)->deviceTypeVersion, 410);
}

TEST(DeviceType, EqualsOthersOfItsClass)
{
    const QVariantMap bare = {{HIDElementCookieKey, QVariantMap()}, {"NonStandardCookies", QVariantMap()}};
    const auto type = read(bare);
    const auto usersType = read(bare, UserDeviceType::classObject);
    EXPECT_TRUE(type->isEqual(*usersType));
    EXPECT_FALSE(usersType->isEqual(*type));
    usersType->userProduct = "Desk";
    EXPECT_FALSE(type->isEqual(*usersType));
}

} // namespace

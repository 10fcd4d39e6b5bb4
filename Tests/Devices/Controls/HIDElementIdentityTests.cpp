#include "Devices/Controls/HIDElementIdentity.h"

#include "Devices/Types/KnownDevicesController.h"
#include "Platform/Log.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

QVariantMap with(QVariantMap dictionary, const QVariantMap &more)
{
    dictionary.insert(more);
    return dictionary;
}

QVariantMap button(int cookie, int usage, const QString &name)
{
    return {{HIDElementCookieKey, cookie}, {HIDElementTypeKey, 2},
            {HIDElementUsagePageKey, 9},   {HIDElementUsageKey, usage},
            {HIDElementNameKey, name},     {HIDElementMaxKey, 1},
            {HIDElementMinKey, 0},         {HIDElementSizeKey, 1},
            {HIDElementRelativeKey, 0},    {"StandardClass", "ButtonElement"}};
}

const QVariantMap pad = {{HIDDeviceVendorIDKey, 121},        {HIDDeviceProductIDKey, 6},
                         {HIDDeviceUsagePageKey, 1},         {HIDDeviceUsageKey, 5},
                         {HIDDeviceManufacturerKey, "Test"}, {HIDDeviceProductKey, "Pad"}};
const QVariantMap pedal = with(pad, {{HIDDeviceProductIDKey, 7}});

/// The pad is known: its buttons have the cookies 4 and 5, and a control of its own is cut out of the first.
/// The pedal is not known.
class HIDElementIdentityTest : public testing::Test
{
protected:
    HIDElementIdentityTest()
    {
        const QVariantMap decoder = {{"TypeID", -1}, {"ArrayElementSize", 8}, {"RequisiteValue", 3}};
        known().useDeviceType(DeviceType::withDictionary(
            with(pad, {{HIDDeviceMaxCookieKey, 5},
                       {HIDElementCookieKey,
                        QVariantMap{{"4", button(4, 1, "Fire")}, {"5", button(5, 2, "Jump")}}},
                       {"NonStandardCookies", QVariantMap{{"-1", with(button(4, 9, "Both"), decoder)}}}}),
            450));
    }

    static KnownDevicesController &known() { return KnownDevicesController::sharedController(); }

    static QVariantMap control(const QVariantMap &element, const QVariantMap &device = pad)
    {
        return {{HIDElementAttributesKey, with(element, {{HIDDeviceAttributesKey, device}})}};
    }
    static std::shared_ptr<HIDElementIdentity> read(const QVariantMap &block)
    {
        return HIDElementIdentity::withDictionary(block).value_or(nullptr);
    }
};

TEST_F(HIDElementIdentityTest, FindsASavedControlAgain)
{
    struct Case {
        const char *title;
        QVariantMap block;
        qint64 typeID;
        quint32 cookie;
        const char *name;
    };
    const QVariantMap fire = control(button(4, 1, "Fire"));
    const Case cases[] = {
        {"saved without an ID", fire, 4, 4, "Fire"},
        {"another release of the device has other cookies",
         with(control(button(40, 2, "Jump")), {{"ElementTypeID", 41}}), 5, 5, "Jump"},
        {"a control that is gone", with(control(button(40, 7, "Duck")), {{"ElementTypeID", 41}}), 41, 40,
         "Duck"},
        {"its number means another control here", control(button(4, 2, "Button 2")), 5, 5, "Jump"},
        {"and there is no such control", control(button(4, 7, "Duck")), 0, 4, "Duck"},
        {"a record without usages", control(button(4, 0, "Jump")), 4, 4, "Fire"},
        {"a cookie below 0", control(button(-3, 7, "Duck")), -3, quint32(-3), "Duck"},
        {"a decoder", with(fire, {{"ElementTypeID", -1}}), -1, 4, "Both"},
        {"an unknown device", control(button(4, 1, "Tread"), pedal), 4, 4, "Tread"},
    };
    for (const Case &one : cases) {
        SCOPED_TRACE(one.title);
        const auto identity = read(one.block);
        ASSERT_TRUE(identity);
        EXPECT_EQ(identity->elementTypeID(), one.typeID);
        EXPECT_EQ(identity->elementAttributes()->cookie(), one.cookie);
        EXPECT_EQ(identity->elementAttributes()->name(), one.name);
        QVariantMap saved;
        identity->addToDictionary(saved);
        EXPECT_EQ(read(saved)->elementTypeID(), one.typeID);
        const auto record = [](const QVariantMap &block) {
            return HIDElementAttributes::attributesWithDictionary(block[HIDElementAttributesKey]);
        };
        EXPECT_TRUE(record(saved)->matches(*record(one.block), ~0u)) << "what was saved stays";
    }
}

TEST_F(HIDElementIdentityTest, ReadsOlderDocuments)
{
    const QVariantMap descriptor = with(button(5, 2, "Jump"), {{"HIDDeviceDescriptor", pad}});
    const QVariantMap oldest = with(pad, {{HIDElementCookieKey, 5}});
    for (const QVariantMap &block :
         {QVariantMap{{"HIDElementDescriptor", descriptor}, {"MaximumValue", "255"}}, oldest,
          with(oldest, {{HIDElementAttributesKey, QVariantMap()}, {"HIDElementDescriptor", descriptor}})}) {
        const auto identity = read(block);
        ASSERT_TRUE(identity);
        EXPECT_EQ(identity->elementType()->name(), "Jump");
    }
    const auto tread = read({{"HIDElementDescriptor", with(descriptor, {{"HIDDeviceDescriptor", pedal}})},
                             {"MaximumValue", "255"},
                             {"MinimumValue", -1}});
    EXPECT_EQ(tread->elementAttributes()->max(), 255);
    EXPECT_EQ(tread->elementAttributes()->min(), -1);
}

TEST_F(HIDElementIdentityTest, TellsBlocksWithoutAControlFromBadOnes)
{
    QVariantMap nameless = with(pad, {{HIDElementCookieKey, 5}});
    nameless.remove(HIDDeviceManufacturerKey);
    LogCapture log;
    for (const QVariantMap &block : {QVariantMap(), nameless, {{"MaximumValue", 1}}})
        EXPECT_EQ(HIDElementIdentity::withDictionary(block),
                  std::optional(std::shared_ptr<HIDElementIdentity>()));
    EXPECT_TRUE(log.messages().isEmpty());

    for (const QVariantMap &block : {QVariantMap{{HIDElementAttributesKey, 5}},
                                     {{"HIDElementDescriptor", "Fire"}},
                                     {{"MaximumValue", QVariantList()}},
                                     {{"ElementTypeID", QVariantMap()}}})
        EXPECT_EQ(HIDElementIdentity::withDictionary(block), std::nullopt);
    EXPECT_THAT(log.messages(),
                ElementsAre("object does not respond to objectForKey:", "object is not a dictionary",
                            "object does not respond to integerValue",
                            "object does not respond to integerValue"));
}

TEST_F(HIDElementIdentityTest, EqualsThatOfTheSameControlOfAnotherUnit)
{
    const auto fire = read(control(button(4, 1, "Fire")));
    const auto secondPad = with(pad, {{HIDDeviceIndexKey, 2}, {HIDDeviceLocationIDKey, 7}});
    EXPECT_TRUE(fire->isEqual(*read(control(button(4, 1, "Fire"), secondPad))));
    EXPECT_FALSE(fire->isEqual(*read(control(button(5, 2, "Jump")))));
    EXPECT_FALSE(fire->isEqual(*read(control(button(4, 1, "Fire"), pedal))));
}

TEST_F(HIDElementIdentityTest, ChangesWhatTheUserPicks)
{
    const auto fire = read(control(button(4, 1, "Fire"), with(pad, {{HIDDeviceIndexKey, 2}})));
    const auto device = HIDDeviceAttributes::attributesWithDictionary(pad);
    const auto change = [&](const HIDElementIdentity *current, const auto &newDevice, qint64 index,
                            const auto &element) {
        return HIDElementIdentity::byChanging(current, newDevice, index, element);
    };
    const auto third = change(fire.get(), nullptr, 3, nullptr);
    EXPECT_EQ(third->deviceAttributes()->index(), 3);
    EXPECT_TRUE(third->isEqual(*fire));

    const auto jump = HIDElementAttributes::attributesWithDictionary(button(5, 2, "Jump"));
    const auto other = change(fire.get(), device, HIDElementIdentity::sameIndex, jump);
    EXPECT_EQ(other->deviceAttributes()->index(), 2);
    EXPECT_EQ(other->elementType()->name(), "Jump");

    EXPECT_EQ(change(nullptr, device, HIDElementIdentity::sameIndex, nullptr)->elementTypeID(), 0);
    EXPECT_FALSE(change(nullptr, nullptr, 0, jump));

    const auto both =
        HIDElementIdentity::withElementType(*fire->deviceType()->elementTypeForTypeID(-1), device);
    EXPECT_EQ(both->elementTypeID(), -1);
    EXPECT_EQ(both->elementAttributes()->name(), "Both");
}

} // namespace

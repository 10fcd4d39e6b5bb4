#include "Devices/Types/DeviceType.h"

#include "Platform/Log.h"

#include <gmock/gmock.h>

#include <algorithm>

using namespace Platform;
using testing::ElementsAre;

namespace
{

/// A key of a joystick.
const QVariantMap plain = {
    {HIDElementCookieKey, 5}, {HIDElementTypeKey, 2}, {HIDElementUsagePageKey, 9}, {HIDElementUsageKey, 1}};

QVariantMap with(QVariantMap dictionary, const QVariantMap &more)
{
    dictionary.insert(more);
    return dictionary;
}

std::shared_ptr<ElementType> read(const QVariantMap &more)
{
    return ElementType::elementTypeWithDictionary(with(plain, more));
}

HIDValueEvent event(quint32 value, const char *bytes = "")
{
    return {{.cookie = 5, .integer = qint32(value), .bytes = QByteArray::fromHex(bytes)}};
}

TEST(ElementType, NeedsLittleAndWritesItAll)
{
    const auto type = read({});
    ASSERT_TRUE(type);
    EXPECT_TRUE(type->scroll);
    EXPECT_TRUE(type->hidden) << "no block stands for it";
    EXPECT_EQ(type->typeID, 5);
    EXPECT_EQ(type->elementTypeVersion, 0);
    EXPECT_EQ(type->dictRepresentation(), with(plain, {{"UserScroll", true},
                                                       {"UserHidden", true},
                                                       {"Polling", false},
                                                       {HIDElementMaxKey, 0},
                                                       {HIDElementMinKey, 0},
                                                       {HIDElementRelativeKey, false},
                                                       {HIDElementSizeKey, 0},
                                                       {"TypeID", 5},
                                                       {"Version", 450}}));
}

TEST(ElementType, HidesWhatNobodyKnows)
{
    const QVariantMap axis = {{"StandardClass", "AxisElement"}};
    const QVariantMap unnamed = with(axis, {{HIDElementUsagePageKey, 0xFF00}, {"UserHidden", "0"}});
    EXPECT_FALSE(read(axis)->hidden);
    EXPECT_TRUE(read(unnamed)->hidden);
    EXPECT_TRUE(read(with(unnamed, {{"Version", 409}}))->hidden);
    EXPECT_FALSE(read(with(unnamed, {{"Version", 410}}))->hidden);
    EXPECT_FALSE(read(with(unnamed, {{"TypeID", -3}}))->hidden);
}

TEST(ElementType, IsReadInTheClassWhoseKeysAreThere)
{
    const QVariantMap slots = {{"ArrayElementSize", 8}, {"RequisiteValue", 4}};
    const QVariantMap mask = {{"MaskData", QByteArray("\xFF")}, {"ValueData", QByteArray("\x12")}};
    const QVariantMap number = {{"BigEndian", 1}, {"Offset", 12}, {"Signed", 0}, {"Size", 16}};
    struct Case {
        QVariantMap keys;
        const Class &kind;
        QStringList messages;
    };
    const Case cases[] = {
        {slots, ArrayValueElementType::classObject, {}},
        {mask, BitMaskValueElementType::classObject, {}},
        {number, OffsetIntValueElementType::classObject, {}},
        {{{"MaskData", QByteArray()}}, ElementType::classObject, {}},
        {with(slots, {{"RequisiteValue", QByteArray()}}),
         ElementType::classObject,
         {"object does not respond to intValue"}},
        {with(mask, {{"MaskData", "FF"}}), ElementType::classObject, {"object is not a block of data"}},
        {with(number, {{"Offset", 6}}),
         ElementType::classObject,
         {"_offset % 8 == 0 || _offset % 8 == 4 failed"}},
        {with(number, {{"Size", 12}}),
         ElementType::classObject,
         {"_intSize == 4 || _intSize == 8 || _intSize == 16 || _intSize == 32 failed"}},
    };
    for (const Case &one : cases) {
        LogCapture log;
        const auto type = read(one.keys);
        ASSERT_TRUE(type);
        EXPECT_EQ(&type->classOf(), &one.kind);
        EXPECT_EQ(log.messages(), one.messages);
        EXPECT_TRUE(type->copy()->isEqual(*type));
        const auto again = ElementType::elementTypeWithDictionary(type->dictRepresentation());
        EXPECT_EQ(again->dictRepresentation(), type->dictRepresentation());
    }
}

TEST(ElementType, RefusesBadDictionaries)
{
    LogCapture log;
    for (const QVariantMap &bad :
         {QVariantMap{{HIDElementCookieKey, QVariantList()}}, {{"UserElementName", 5}}})
        EXPECT_FALSE(read(bad));
    EXPECT_FALSE(ElementType::elementTypeWithDictionary({{HIDElementCookieKey, 5}}));
    EXPECT_THAT(log.messages(), ElementsAre("object does not respond to intValue", "object is not a text",
                                            "HIDElementType is nil"));
}

TEST(ElementType, DecodesItsPartOfTheValue)
{
    const auto slots = [](int size, int value) {
        return QVariantMap{{"ArrayElementSize", size}, {"RequisiteValue", value}};
    };
    const auto mask = [](const char *maskHex, const char *valueHex) {
        return QVariantMap{{"MaskData", QByteArray::fromHex(maskHex)},
                           {"ValueData", QByteArray::fromHex(valueHex)}};
    };
    const auto number = [](int offset, int size, bool isSigned = false, bool isBigEndian = false) {
        return QVariantMap{
            {"Offset", offset}, {"Size", size}, {"Signed", isSigned}, {"BigEndian", isBigEndian}};
    };
    const HIDValueEvent digits = event(0x12345678);
    struct Case {
        QVariantMap keys;
        HIDValueEvent event;
        qint64 value;
    };
    const Case cases[] = {
        {{}, event(quint32(-7)), -7},

        {slots(8, 4), event(1024), 1},
        {slots(8, 5), event(1024), 0},
        {slots(16, 0x0504), event(0, "0000 0405 00"), 1},
        {slots(16, 0x0504), event(0, "00 0405 00"), 0},
        {slots(32, -2), event(0, "FEFFFFFF"), 1},
        {slots(8, 9), event(0, "09"), 1},
        {slots(12, 0), event(0), 0},

        {mask("FF000000", "12000000"), event(0x12AABBCC), 1},
        {mask("FF000000", "12000000"), event(0x13AABBCC), 0},
        {mask("F0", "10"), event(0, "1F 55 55 55 55 55"), 1},
        {mask("00000000 00FF", "00000000 0001"), event(0, "0000000000 01"), 1},
        {mask("00000000 00FF", "00000000 0001"), event(0, "0000000000 03"), 0},

        {number(0, 4), digits, 1},
        {number(4, 4), digits, 2},
        {number(8, 8), digits, 0x34},
        {number(16, 16), digits, 0x7856},
        {number(16, 16, false, true), digits, 0x5678},
        {number(0, 32, false, true), event(0xFFFFFFFE), 0xFFFFFFFE},
        {number(0, 32, true, true), event(0xFFFFFFFE), -2},
        {number(0, 8, true), event(0xF0000000), -16},
        {number(4, 4, true), event(0x1F000000), -1},
        {number(48, 16, true), event(0, "000000000000 FEFF"), -2},
        {number(24, 16), digits, 0},
        {number(32, 4), digits, 0},
    };
    for (const Case &one : cases) {
        const auto type = read(one.keys);
        EXPECT_EQ(type->valueFromEvent(one.event), one.value) << type->description().toStdString();
    }
}

TEST(ElementType, HandlesEventsOfItsCookieUnlessItIsHidden)
{
    const auto type = read({{"StandardClass", "ButtonElement"}});
    EXPECT_TRUE(type->canHandleEvent(event(1)));
    EXPECT_FALSE(type->canHandleEvent(event(0)));
    HIDValueEvent other = event(1);
    other.cookie = 6;
    EXPECT_FALSE(type->canHandleEvent(other));
    for (bool ElementType::*flag : {&ElementType::hidden, &ElementType::spurious, &ElementType::doubtful}) {
        type.get()->*flag = true;
        EXPECT_FALSE(type->canHandleEvent(event(1)));
        type.get()->*flag = false;
    }
}

TEST(ElementType, IsCalledAsTheUserWants)
{
    const auto type = read({{HIDElementNameKey, "Button 1"}, {"StandardClass", "ButtonElement"}});
    EXPECT_EQ(type->name(), "Button 1");
    EXPECT_EQ(type->className(), "ButtonElement");
    type->userName = "Fire";
    type->userClass = "AxisElement";
    EXPECT_EQ(type->name(), "Fire");
    EXPECT_EQ(type->className(), "AxisElement");
}

TEST(ElementType, Merges)
{
    const auto own =
        read({{HIDElementNameKey, "A"}, {"UserElementName", "Mine"}, {"ElementBehavior", "ScrollDial"}});
    const auto other = read({{HIDElementCookieKey, 9},
                             {HIDElementNameKey, "B"},
                             {HIDElementUsageKey, 2},
                             {"UserScroll", false},
                             {"Spurious", true}});
    const auto merged = own->elementTypeByMergingElementType(*other, false);
    EXPECT_EQ(merged->standardName(), "B");
    EXPECT_EQ(merged->userName, "Mine");
    EXPECT_TRUE(merged->spurious);
    EXPECT_TRUE(merged->scroll);
    EXPECT_EQ(merged->usage(), 1);

    const auto replaced = own->elementTypeByMergingElementType(*other, true);
    EXPECT_FALSE(replaced->scroll);
    EXPECT_EQ(replaced->usage(), 2);
    EXPECT_EQ(replaced->cookie(), 5);
    EXPECT_EQ(replaced->elementTypeBehavior, "ScrollDial");
}

TEST(ElementType, SortsNumbersInNamesByValue)
{
    std::vector<std::shared_ptr<ElementType>> types = {
        read({{"TypeID", -1}, {HIDElementNameKey, "LED 1"}, {"StandardClass", "LEDElement"}}),
        read({{"TypeID", -2}, {HIDElementNameKey, "Key 10"}}),
        read({{"TypeID", -3}, {HIDElementNameKey, "key 2"}}),
        read({{HIDElementCookieKey, 12}, {HIDElementNameKey, "Key 1"}}),
        read({{HIDElementNameKey, "Key 3"}}),
    };
    const auto names = [&](const auto &isBefore) {
        std::ranges::sort(types, [&](const auto &one, const auto &other) { return isBefore(*one, *other); });
        std::vector<std::string> result;
        for (const auto &type : types)
            result.push_back(type->standardName().toStdString());
        return result;
    };
    EXPECT_THAT(names(ElementType::compareStandardCookieCustomName),
                ElementsAre("Key 3", "Key 1", "key 2", "Key 10", "LED 1"));
    EXPECT_THAT(names(ElementType::compareStandardName),
                ElementsAre("Key 1", "key 2", "Key 3", "Key 10", "LED 1"));
    EXPECT_THAT(names(ElementType::compareCookie), ElementsAre("LED 1", "Key 10", "key 2", "Key 3", "Key 1"));
}

} // namespace

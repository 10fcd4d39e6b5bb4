#include "Peribus/HIDAttributes.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

const QVariantMap padDictionary = {{HIDDeviceVendorIDKey, 1523u},       {HIDDeviceProductIDKey, 1089u},
                                   {HIDDeviceUsagePageKey, 12u},        {HIDDeviceUsageKey, 1u},
                                   {HIDDeviceLocationIDKey, 0x140000u}, {HIDDeviceIndexKey, 2u},
                                   {HIDDeviceProductKey, "Pad 80"}};

const QVariantMap keyDictionary = {
    {HIDElementCookieKey, 7u},  {HIDElementMaxKey, 127},       {HIDElementMinKey, -127},
    {HIDElementNameKey, "Jog"}, {HIDElementRelativeKey, true}, {HIDElementSizeKey, 8u},
    {HIDElementTypeKey, 1u},    {HIDElementUsageKey, 0x37u},   {HIDElementUsagePageKey, 1u}};

QVariantMap with(QVariantMap dictionary, const QString &key, const QVariant &value)
{
    dictionary[key] = value;
    return dictionary;
}

QVariantMap without(QVariantMap dictionary, const QString &key)
{
    dictionary.remove(key);
    return dictionary;
}

std::shared_ptr<HIDDeviceAttributes> device(const QVariantMap &dictionary)
{
    return HIDDeviceAttributes::attributesWithDictionary(dictionary);
}

std::shared_ptr<HIDElementAttributes> element(const QVariantMap &dictionary)
{
    return HIDElementAttributes::attributesWithDictionary(dictionary);
}

} // namespace

TEST(HIDAttributes, DevicesSurviveTheirDictionary)
{
    const QVariantList elements = {keyDictionary, "no element", without(keyDictionary, HIDElementSizeKey),
                                   with(keyDictionary, HIDElementCookieKey, 8u)};
    const auto pad = device(with(padDictionary, HIDElementAttributesKey, elements));
    ASSERT_TRUE(pad);
    EXPECT_EQ(pad->descriptorString(), "1523:1089:12:1");
    EXPECT_EQ(pad->properties(), 0x733u);
    ASSERT_EQ(pad->elementAttributes().size(), 2u);
    EXPECT_EQ(pad->elementAttributes()[1]->cookie(), 8u);

    const auto copy = device(pad->dictRepresentation(true));
    EXPECT_TRUE(copy->matches(*pad, 0xFFF));
    EXPECT_EQ(copy->elementAttributes().size(), 2u);
    EXPECT_FALSE(pad->dictRepresentation(false).contains(HIDElementAttributesKey));
    EXPECT_FALSE(device(with(padDictionary, HIDDeviceIndexKey, 0))
                     ->dictRepresentation(false)
                     .contains(HIDDeviceIndexKey));
}

TEST(HIDAttributes, RefusesWhatIsNoDevice)
{
    for (const QVariantMap &bad :
         {QVariantMap(), without(padDictionary, HIDDeviceVendorIDKey),
          without(padDictionary, HIDDeviceProductIDKey), with(padDictionary, HIDDeviceManufacturerKey, 5),
          with(padDictionary, HIDDeviceVersionKey, "5"),
          with(padDictionary, HIDElementAttributesKey, QVariantMap())})
        EXPECT_FALSE(device(bad));
    EXPECT_FALSE(HIDDeviceAttributes::attributesWithDictionary("Pad 80"));
}

TEST(HIDAttributes, ElementsSurviveTheirDictionary)
{
    const auto jog = element(with(keyDictionary, HIDDeviceAttributesKey, padDictionary));
    ASSERT_TRUE(jog);
    const auto copy = element(jog->dictRepresentation(true));
    EXPECT_TRUE(copy->matches(*jog, 0x1FF));
    EXPECT_EQ(copy->min(), -127);
    EXPECT_TRUE(copy->relative());
    EXPECT_EQ(copy->deviceAttributes()->product(), "Pad 80");
    EXPECT_FALSE(element(jog->dictRepresentation(false))->device());

    EXPECT_EQ(element(without(keyDictionary, HIDElementNameKey))->name(), "");
    EXPECT_FALSE(element(with(keyDictionary, HIDDeviceAttributesKey, QVariantMap()))->device());
    for (const QVariantMap &bad :
         {without(keyDictionary, HIDElementSizeKey), with(keyDictionary, HIDElementNameKey, 1),
          with(keyDictionary, HIDDeviceAttributesKey, "Pad 80")})
        EXPECT_FALSE(element(bad));
}

TEST(HIDAttributes, APlaceholderStandsForNoElement)
{
    const auto placeholder =
        HIDElementAttributes::placeholderAttributesWithDeviceAttributes(device(padDictionary));
    const auto copy = element(placeholder->dictRepresentation(true));
    EXPECT_TRUE(copy->isPlaceholderElement());
    EXPECT_TRUE(copy->device());
    EXPECT_FALSE(element(with(placeholder->dictRepresentation(false), HIDElementUsagePageKey, 1))
                     ->isPlaceholderElement());
}

TEST(HIDDevice, MatchesByFields)
{
    const auto pad = device(padDictionary);
    const auto unknown = device({{HIDDeviceVendorIDKey, 1523}, {HIDDeviceProductIDKey, 1089}});
    EXPECT_TRUE(pad->matches(*unknown, 0));
    EXPECT_TRUE(pad->matches(*unknown, HIDDevice::Kind)) << "no usage stands for any";
    EXPECT_FALSE(unknown->matches(*pad, HIDDevice::Kind)) << "but only on the other side";
    EXPECT_FALSE(pad->isSameKindAs(*unknown));
    EXPECT_FALSE(pad->matches(*unknown, HIDDevice::Product));

    const auto indexed = [&](quint32 index) { return device(with(padDictionary, HIDDeviceIndexKey, index)); };
    EXPECT_TRUE(indexed(0)->matches(*indexed(1), HIDDevice::Index));
    EXPECT_TRUE(indexed(1)->matches(*indexed(0), HIDDevice::Index));
    EXPECT_FALSE(indexed(1)->matches(*indexed(2), HIDDevice::Index));
    EXPECT_TRUE(indexed(1)->isSameKindAs(*indexed(2)));
}

TEST(HIDDevice, MatchesCriteria)
{
    struct Case {
        QVariantMap criteria;
        bool matches;
    };
    const Case cases[] = {
        {{}, false},
        {{{HIDDeviceMaxCookieKey, 0}}, false},
        {{{"Color", "red"}, {HIDDeviceVendorIDKey, 1523}}, true},
        {{{HIDDeviceVendorIDKey, 1523}, {HIDDeviceUsageKey, 0}}, false},
        {{{HIDDeviceVendorIDKey, 1523}, {HIDDeviceProductKey, "Pad 80"}}, true},
        {{{HIDDeviceVendorIDKey, 1523}, {HIDDeviceProductKey, "Pad 60"}}, false},
        {{{HIDDeviceIndexKey, 1}}, false},
        {{{HIDDeviceIndexKey, 2}}, true},
    };
    for (const Case &one : cases)
        EXPECT_EQ(device(padDictionary)->matchesCriteria(one.criteria), one.matches)
            << testing::PrintToString(one.criteria.keys().join(" ").toStdString());
}

TEST(HIDElement, KnowsItsKind)
{
    const auto desktop = [](quint32 usage) {
        return element(with(keyDictionary, HIDElementUsageKey, usage));
    };
    EXPECT_TRUE(desktop(0x30)->isAxis());
    EXPECT_TRUE(desktop(0x35)->isAxis());
    EXPECT_TRUE(desktop(0x36)->isSlider());
    EXPECT_FALSE(desktop(0x36)->isAxis());
    EXPECT_TRUE(desktop(0x39)->isHat());
    EXPECT_TRUE(desktop(0x46)->isVector());
    EXPECT_TRUE(element(with(keyDictionary, HIDElementUsagePageKey, 9))->isButton());
    EXPECT_TRUE(desktop(0x37)->typeMatchesMask(HIDElement::Inputs));
    EXPECT_FALSE(desktop(0x37)->typeMatchesMask(HIDElement::Outputs | HIDElement::Features));
}

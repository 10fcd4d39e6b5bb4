// Reports are written here bit by bit, as pads send them, and not through their true descriptors.

#include "Devices/Types/KnownDevicesController.h"
#include "Peribus/Peribus.h"
#include "Platform/HID/PadModels.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

struct Pad {
    explicit Pad(const HIDModel &hidModel) : model(testMachine(), hidModel)
    {
        registration = source->coordinator()->addDeviceNotification(listener);
    }

    /// What comes of the report: "9/7=1".
    QStringList send(const QByteArray &report)
    {
        model.sendReport(report);
        testMachine().settle();
        return std::exchange(listener->heard, {});
    }

    /// Of the blocks of that class.
    QStringList offered(const QString &className) const
    {
        QStringList names;
        const auto type = KnownDevicesController::sharedController().deviceTypeForDevice(*source->device());
        for (const auto &control : type->listedElementTypes())
            if (!control->hidden && control->className() == className)
                names << control->name();
        return names;
    }

    struct Listener : HIDEventHandler {
        void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override
        {
            heard << QString("%1/%2=%3").arg(element->usagePage()).arg(element->usage()).arg(event.integer);
        }
        QStringList heard;
    };

    SimulatedHID model;
    const std::shared_ptr<HIDActivitySource> source = Sources::attach(model);
    const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
    HIDRegistration registration;
};

enum Usage { X = 0x30, Y, Twist = 0x35, Bar, Wheel, Ring, BallX = X + 0x100, BallY };
constexpr int none = -1, inFlags = 8;

struct Facts {
    std::vector<std::pair<quint16, quint8>> products; ///< with the lengths of their reports
    int keyCount;
    int (*bitOfKey)(int i);
    int programSwitch = inFlags;
    std::set<int> missing = {};
    std::map<int, Usage> axes = {}; ///< by their bytes
    quint8 reportID = 0;
};

int of24(int i) { return 16 + 8 * (i / 6) + i % 6; }
int ofStick(int i) { return 16 + 8 * (i % 4) + i / 4; }
int of80(int i) { return 16 + 8 * (i % 10) + i / 10; }
int of128(int i) { return 16 + 8 * (i % 16) + i / 16; }
int inOrder(int i) { return 16 + i; }
template <int length>
int inColumns(int i)
{
    return 16 + 8 * (i / length) + i % length;
}
int ofTrackball(int i) { return i < 12 ? inColumns<3>(i) : 8 * 5 + 3 + i - 12; }
int ofOlderJog(int i)
{
    return i < 14   ? 24 + 8 * (i / 7) + i % 7
           : i < 30 ? 40 + 8 * ((i - 14) / 4) + (i - 14) % 4
                    : 72 + 8 * ((i - 30) / 7) + (i - 30) % 7;
}
const std::set<int> lowerHalf{4, 5, 6, 10, 11, 12, 16, 17, 18, 22, 23, 24};

std::vector<std::pair<quint16, quint8>> moduleFrom(quint16 product)
{
    std::vector<std::pair<quint16, quint8>> modes;
    for (quint16 mode = 0; mode < 7; ++mode)
        modes.emplace_back(product + mode, 36);
    return modes;
}

// clang-format off
const Facts allFacts[] = {
    {{{1029, 32}, {1027, 32}, {1180, 36}, {1183, 36}, {1235, 32}, {1235, 36}}, 24, of24},
    {{{1062, 32}, {1064, 32}}, 24, of24, inFlags, lowerHalf, {{6, Wheel}, {7, Ring}}},
    {{{1065, 32}, {1067, 32}}, 24, of24, inFlags, lowerHalf, {{6, X}, {7, Y}, {8, Twist}}},
    {{{1049, 32}, {1051, 32}, {1213, 36}, {1216, 36}, {1269, 32}, {1269, 36}}, 16, ofStick},
    {{{1130, 32}, {1132, 32}}, 8, ofStick},
    {{{1127, 32}, {1129, 32}}, 4, ofStick},
    {{{1089, 32}, {1091, 32}, {1217, 36}, {1220, 36}, {1237, 32}, {1237, 36}}, 80, of80},
    {{{1121, 32}, {1123, 32}, {1231, 36}, {1234, 36}, {1239, 32}, {1239, 36}}, 80, of80, inFlags,
     {21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 33, 43, 53, 63, 73, 38, 48, 58, 68, 78}},
    {{{1114, 32}, {1116, 32}}, 80, of80, inFlags, {54, 55, 56, 57, 64, 65, 66, 67, 74, 75, 76, 77},
     {{16, Wheel}, {17, Ring}}},
    {{{1117, 32}, {1119, 32}}, 80, of80, inFlags, {34, 35, 36, 37, 44, 45, 46, 47, 54, 55, 56, 57},
     {{14, X}, {15, Y}, {16, Twist}}},
    {{{1230, 36}, {1227, 36}, {1290, 36}}, 128, of128, none},
    {{{1278, 36}, {1275, 36}}, 128, of128, none, {78, 94, 110, 126}, {{28, Bar}}},
    {{{1279, 36}, {1282, 36}}, 32, [](int i) { return 16 + 2 * (i % 16) + i / 16; }, none},
    {{{1030, 32}, {1032, 32}}, 128, inOrder},
    {{{1080, 32}, {1082, 32}, {1068, 32}, {1070, 32}}, 3, [](int i) { return 17 + i; }},
    {{{1224, 36}, {1221, 36}}, 3, [](int i) { return 16 + std::array{1, 0, 4}[i]; }, none},
    {{{1192, 36}, {1195, 36}}, 12, inOrder, none},
    {{{1244, 36}, {1247, 36}}, 14, [](int i) { return 16 + (i < 6 ? i : i + 2); }, none},
    {{{1355, 36}, {1356, 36}, {1357, 36}, {1358, 36}, {1359, 36}, {1360, 36}, {1361, 36}}, 40, inOrder},
    {{{1325, 36}, {1326, 36}, {1327, 36}, {1328, 36}, {1329, 36}, {1330, 36}, {1331, 36}}, 80, of80, 8 * 12 + 4,
     {10, 20, 30, 40, 51, 52, 53, 54, 61, 62, 63, 64, 71, 72, 73, 74}, {{17, Bar}, {18, Wheel}, {19, Ring}}},

    {{{1404, 36}, {1404, 32}}, 24, of24},
    {{{1316, 36}, {1317, 36}, {1318, 36}, {1319, 36}, {1320, 36}, {1322, 36}}, 16, inColumns<4>},
    {moduleFrom(1365), 24, of24, none},
    {moduleFrom(1378), 18, inColumns<6>, none},
    {moduleFrom(1388), 12, inColumns<3>, none, {}, {{12, Wheel}, {13, Ring}}},
    {moduleFrom(1396), 18, inColumns<6>, none, {}, {{8, Bar}}},
    {moduleFrom(1488), 14, ofTrackball, none, {}, {{7, BallX}, {9, BallY}}},
    {moduleFrom(1496), 96, inColumns<6>, none},
    {moduleFrom(1343), 192, inColumns<6>, none},
    {{{1443, 36}}, 217, inColumns<7>},
    {{{1225, 36}}, 8, inOrder, none},
    {{{1363, 36}, {1364, 36}, {1456, 36}}, 8, inOrder},
    {{{1257, 36}, {1260, 36}, {1324, 36}}, 12, inOrder, none},
    {{{1351, 36}, {1354, 36}}, 14, [](int i) { return 16 + (i < 6 ? i : i + 2); }, none},

    {{{677, 32}}, 20, [](int i) { return 8 + 8 * (i / 5) + i % 5; }, none, {}, {}, 2},
    {{{679, 32}}, 58, [](int i) { return 8 + 8 * (i / 7) + i % 7; }, none, {}, {}, 2},
    {{{689, 32}}, 46, ofOlderJog, none, {}, {{1, Ring}, {2, Wheel}}, 2},
    {{{693, 32}}, 16, [](int i) { return 8 + 8 * (i % 4) + i / 4; }, none, {}, {}, 2},
    {{{695, 32}}, 12, [](int i) { return 8 * (12 - i); }, none, {}, {}, 2},
    {{{616, 18}}, 3, [](int i) { return 1 + i; }, none},
};
// clang-format on

/// Where the axes have their bytes.
std::set<int> bytesOf(const std::map<int, Usage> &axes)
{
    std::set<int> bytes;
    for (const auto &[byte, usage] : axes) {
        bytes.insert(byte);
        if (usage >= BallX)
            bytes.insert(byte + 1);
    }
    return bytes;
}

/// Every bit of the report is set once: it is its key, or else nothing, as those of the clock are.
void tryAllOf(const Facts &facts, quint16 product, quint8 length)
{
    std::map<int, int> keys; // by their bits
    for (int key = 1; key <= facts.keyCount; ++key)
        if (!facts.missing.contains(key))
            keys[facts.bitOfKey(key - 1)] = key;
    if (facts.programSwitch != none)
        keys[facts.programSwitch] = facts.keyCount + 1;

    Pad pad(HIDModels::truePad(product, length, facts.reportID));
    EXPECT_EQ(pad.offered("ButtonElement").size(), std::ssize(keys));
    EXPECT_EQ(pad.offered("AxisElement").size(), std::ssize(facts.axes));
    QByteArray rest(length, 0);
    rest[0] = char(facts.reportID);
    EXPECT_THAT(pad.send(rest), IsEmpty());

    for (int bit = facts.reportID ? 8 : 0; bit < 8 * length; ++bit) {
        if (bytesOf(facts.axes).contains(bit / 8))
            continue;
        QByteArray report = rest;
        report[bit / 8] = char(1 << bit % 8);
        QStringList heard = pad.send(report);
        heard += pad.send(rest);
        const QString key = keys.contains(bit) ? QString("9/%1=1 9/%1=0").arg(keys[bit]) : "";
        ASSERT_EQ(heard.join(' '), key) << "bit " << bit;
    }
    for (const auto &[byte, usage] : facts.axes) {
        QByteArray report = rest;
        report[byte] = char(0xFD);
        const int value = usage == Twist || usage == Bar || usage >= BallX ? 253 : -3;
        EXPECT_EQ(pad.send(report).value(0), QString("1/%1=%2").arg(usage & 0xFF).arg(value));
        pad.send(rest);
        pad.send(rest);
    }
}

TEST(PadTest, EveryKeyAndAxisOfEveryModelIsWhereItLies)
{
    std::set<quint32> tried;
    for (const Facts &facts : allFacts) {
        for (const auto &[product, length] : facts.products) {
            SCOPED_TRACE(product);
            tryAllOf(facts, product, length);
            testMachine().settle();
            tried.insert(product);
        }
    }
    const std::vector<quint32> known = productsOfPads();
    EXPECT_EQ(tried, std::set(known.begin(), known.end()));
}

TEST(PadTest, AWheelTellsEachStepAndOneZeroAfterIt)
{
    // The newer one sends steps in byte 6, as a rule with a 0 after each; the older one how the wheel stands,
    // in byte 2.
    const struct {
        HIDModel model;
        const char *reports;
        const char *steps;
    } cases[] = {{HIDModels::truePad(1062),
                  "00000000000000 00000000000001 00000000000001 00000000000000 00000000000000 000000000000ff",
                  "1/55=1 1/55=0 1/55=1 1/55=0 1/55=-1"},
                 // Nothing follows its steps.
                 {HIDModels::truePad(689, 32, 2), "0200fe 0200ff 020000 020000 0200ff",
                  "1/55=1 1/55=0 1/55=1 1/55=0 1/55=-1 1/55=0"}};
    for (const auto &[model, reports, steps] : cases) {
        Pad pad(model);
        QStringList heard;
        for (const QByteArray &report : QByteArray(reports).split(' '))
            heard += pad.send(QByteArray::fromHex(report));
        EXPECT_EQ(heard.join(' '), steps);
    }
}

TEST(PadTest, ATrackballTellsHowFarItTurned)
{
    Pad pad(HIDModels::truePad(1488, 36));
    const QByteArray start(7, 0);
    EXPECT_THAT(pad.send(start + QByteArray::fromHex("2c01 fdff")), ElementsAre("1/48=300", "1/49=-3"));
    EXPECT_THAT(pad.send(start + QByteArray::fromHex("2c01 0000")), ElementsAre("1/48=300", "1/49=0"));
}

TEST(PadTest, OnlyNewerModelsAreAskedAndHaveReportsWithoutKeys)
{
    Pad newer(HIDModels::truePad()), older(HIDModels::truePad(677, 32, 2));
    ASSERT_EQ(newer.model.written().size(), 1u);
    EXPECT_EQ(newer.model.written()[0].report, "\xB1" + QByteArray(34, 0));
    EXPECT_THAT(newer.send(QByteArray::fromHex("00 d6 ff")), IsEmpty());
    EXPECT_THAT(older.model.written(), IsEmpty());
    EXPECT_THAT(older.send(QByteArray::fromHex("02 04")), ElementsAre("9/3=1"));
}

TEST(PadTest, WhatFitsNoModelStaysAsItDescribesItself)
{
    HIDModel ofOtherMaker = HIDModels::truePad();
    ofOtherMaker.vendorID = 0x05F4;
    const struct {
        HIDModel model;
        PadInterface interface;
        const char *heard;
    } cases[] = {{HIDModels::truePad(), PadInterface::Keys, "9/1=1"},
                 {HIDModels::truePad(1074), PadInterface::SilentKeys, "9/75=0"},
                 {HIDModels::truePad(1029, 36), PadInterface::SilentKeys, "9/75=0"},
                 {HIDModels::truePad(1028), PadInterface::SilentKeys, "9/75=0"}, // a mode without key reports
                 {HIDModels::keypad(), PadInterface::Keys, ""},
                 {ofOtherMaker, PadInterface::None, "9/75=0"}};
    for (const auto &[model, interface, heard] : cases) {
        SCOPED_TRACE(model.productID);
        Pad pad(model);
        EXPECT_EQ(pad.source->device()->padInterface(), interface);
        EXPECT_EQ(pad.send(QByteArray::fromHex("00 00 01")).join(' '), heard);
    }
}

TEST(PadTest, ItsMediaKeysAreNoSecondPad)
{
    const auto isUsed = [](quint16 product, const QByteArray &output) {
        SimulatedHID model(testMachine(), {0x05F3, product, "Testwerk", "Media Keys",
                                           QByteArray::fromHex("050C 0901 A101 1900 2A3C02 1500 263C02 7510 "
                                                               "9501 8100" +
                                                               output + "C0")});
        model.attach();
        testMachine().settle();
        return !Peribus::sharedManager().devices().empty();
    };
    Peribus::sharedManager();
    EXPECT_FALSE(isUsed(1355, ""));
    EXPECT_FALSE(isUsed(1228, ""));
    EXPECT_TRUE(isUsed(1228, "7508 9523 9101")) << "a mode without key reports has its lights";
    EXPECT_TRUE(isUsed(677, ""));
    EXPECT_TRUE(isUsed(1074, ""));
}

TEST(PadTest, ItsLightsAreOffered)
{
    const Pad pad(HIDModels::truePad(1227, 36));
    EXPECT_EQ(pad.offered("LEDElement").size(), 260);
    EXPECT_THAT(pad.offered("BooleanFeatureElement"), ElementsAre("Backlight Intensity"));
}

} // namespace

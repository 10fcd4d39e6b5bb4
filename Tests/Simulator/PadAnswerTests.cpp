#include "Simulator/Scenario.h"
#include "Support/HIDModels.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;

namespace
{

/// The program switch types a. Key 1 types b, and with the switch c too.
constexpr auto programming = R"(
page "Keys"
block switch Button control=pad:9/25
block key Button control=pad:9/1
block both AND
block a SingleKey key=4
block b SingleKey key=5
block c SingleKey key=6
wire switch>a
wire key>b
wire switch>both>c
wire key>both:1)";

/// The keys that go down and up for the reports of a pad that takes its time.
QString keysFor(const QString &reports)
{
    Scenario scenario(testMachine());
    scenario.performAll("device pad 05F3:0405 Maker Pad " + HIDModels::truePad().descriptor.toHex() +
                        programming);
    scenario.device("pad").answersQuestion = false;
    scenario.performAll("start\nplug pad\nwait 1");
    scenario.takeOutput();
    for (const QString &report : reports.split(' '))
        scenario.perform("report pad " + report);
    QStringList keys;
    for (const QString &line : scenario.takeOutput())
        keys << line.section(' ', 2);
    keys.sort();
    return keys.join(", ");
}

TEST(PadAnswerTest, GivesInitialValuesWheneverItComes)
{
    EXPECT_EQ(keysFor("000300 000101"), "B down, C down");
}

TEST(PadAnswerTest, IsNotWaitedForAndCountsOnce)
{
    EXPECT_EQ(keysFor("000001 000201 000000 000300"), "A down, B down, B up");
}

/// A key of another device types and sets a light of the pad, which takes ten seconds for anything.
TEST(PadAnswerTest, HoldsUpNoKeysWhenItComesLate)
{
    Scenario scenario(testMachine());
    scenario.performAll("device pad 05F3:0405 Maker Pad " + HIDModels::truePad().descriptor.toHex() + R"(
device keys 05F3:0001 Maker Keys 05010907A101 0509190129081500250175019508 8102 C0
page "All"
block key Button control=keys:9/1
block light LightEmittingDiode control=pad:8/1010
block a SingleKey key=4
wire key>light>a
start
plug keys)");
    SimulatedHID &pad = scenario.device("pad");
    pad.secondsToAnswer = 10;
    scenario.perform("plug pad 2");
    scenario.takeOutput();
    const auto tap = [&] {
        const qint64 before = testMachine().clock().uptime();
        scenario.performAll("set keys 9/1 1\nset keys 9/1 0");
        EXPECT_EQ(testMachine().clock().uptime(), before);
        EXPECT_EQ(scenario.takeOutput().filter("key A").size(), 2);
    };
    tap();
    scenario.perform("wait 30");
    tap();
    tap();

    scenario.perform("wait 100");
    QByteArrayList written;
    for (const SimulatedHID::Written &each : pad.written())
        written << each.report.first(3).toHex();
    EXPECT_EQ(written, (QByteArrayList{"b10000", "bbffff", "b50800", "bbffff", "b50800"}))
        << "it hears how its light stands, and then only the last state";
}

constexpr double never = -1;

/// How long a switch, which counts as ON while its pad is away, holds its key once that is plugged in again.
double secondsHeld(const QByteArray &descriptor, bool isOn, double secondsToAnswer,
                   bool answersQuestion = true)
{
    Scenario scenario(testMachine());
    scenario.performAll("device pad 05F3:0405 Maker Pad " + descriptor.toHex() + R"(
page "Keys"
block switch Button control=pad:9/1 UseDetachedValue=true DetachedValue=1
block a SingleKey key=4
wire switch>a
start
plug pad
wait 1)");
    scenario.takeOutput();
    scenario.perform("unplug pad");
    SimulatedHID &pad = scenario.device("pad");
    pad.set(9, 1, isOn);
    pad.secondsToAnswer = secondsToAnswer;
    pad.answersQuestion = answersQuestion;
    scenario.performAll("plug pad\nwait 30");
    const QStringList keys = scenario.takeOutput().filter("key A");
    const auto timeOf = [&](qsizetype index) { return keys[index].section(' ', 0, 0).toDouble(); };
    return keys.size() == 2 ? timeOf(1) - timeOf(0) : never;
}

TEST(PadAnswerTest, SaysWhetherASwitchGoesOnHolding)
{
    const QByteArray truePad = HIDModels::truePad().descriptor;
    const QByteArray other = QByteArray::fromHex("05010907A101 0509190129081500250175019508 8102 C0");
    for (const auto &descriptor : {truePad, other}) {
        EXPECT_EQ(secondsHeld(descriptor, true, 0.05), never);
        EXPECT_EQ(secondsHeld(descriptor, false, 0), 0);
    }
    EXPECT_NEAR(secondsHeld(truePad, false, 0, false), 0.2, 0.001) << "it never answers";
    EXPECT_NEAR(secondsHeld(other, false, 10), 10.5, 0.001) << "also to be opened";
}

/// Two boards come at once, as on a dock, and the other answers first. The greeting requires that a layer is
/// off which the switch of its board holds until that has told how it stands.
TEST(PadAnswerTest, IsAwaitedFromTheControllerBlocksOwnDevice)
{
    Scenario scenario(testMachine());
    scenario.performAll(R"(
device board 05F3:0405 Maker Board 05010907A101 0509190129081500250175019508 8102 C0
device other 05F3:0001 Maker Other 05010907A101 0509190129081500250175019508 8102 C0
page "Board"
block switch Button control=board:9/1 UseDetachedValue=true DetachedValue=1
block layer Modifier Name=Layer
wire switch>layer
block there Device HIDDeviceAttributes={"HIDDeviceVendorID": 1523, "HIDDeviceProductID": 1029}
block text "Keyboard String" "True Text"=a "Limit Key Speed"=false
wire there>text
require there layer OFF
start)");
    scenario.device("board").secondsToAnswer = 0.02;
    scenario.device("other").secondsToAnswer = 0.01;
    scenario.performAll("plug board\nplug other 2\nwait 1");
    EXPECT_EQ(scenario.takeOutput().filter("key A").size(), 2);
}

} // namespace

#include "Simulator/Scenario.h"
#include "Support/HIDModels.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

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

} // namespace

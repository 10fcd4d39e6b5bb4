#include "Simulator/Scenario.h"

#include "Support/TestMachine.h"

#include <gmock/gmock.h>

namespace
{

constexpr auto pad = R"(device pad 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0
page "Keys")";

QString problemOf(Scenario &scenario, const QString &line)
{
    try {
        scenario.perform(line);
    } catch (const ScenarioError &error) {
        return error.problem;
    }
    return "none";
}

} // namespace

TEST(Scenario, TellsWhatIsWrongWithALine)
{
    Scenario scenario(testMachine());
    scenario.performAll(pad);
    scenario.performAll("block elsewhere Toggle\npage Other\nblock a Toggle\nblock m Modifier Name=M");
    const struct {
        const char *line;
        const char *problem;
    } cases[] = {
        {"# comment", "none"},
        {"", "none"},
        {"press pad", "there is no command press"},
        {"wait", "it must be: wait SECONDS"},
        {"wait long", "long is not a number, or out of range"},
        {"wait -1", "-1 is not a number, or out of range"},
        {"plug joystick", "there is no device joystick"},
        {"set pad 9/9 1", "the device has no input 9/9"},
        {"set pad 9/1 2", "2 is not a number, or out of range"},
        {"report pad 0", "these are no bytes in hex"},
        {"device other 5F3 a b 00", "5F3 is not VENDOR:PRODUCT"},
        {"block a Toggle", "there is a block a already"},
        {"block b Toggle Name", "Name is not KEY=VALUE"},
        {"block b Toggle Name=[1", "a quote or bracket is missing"},
        {"block b Toggle Name=[x]", "[x] is no text, list or dictionary"},
        {"wire a", "a wire needs a > between two blocks"},
        {"wire a>b", "there is no block b"},
        {"wire a>a:x", "a:x has no number behind the :"},
        {"wire a>m:1", "m has no input 1; they count from 0"},
        {"wire a.1>m", "a has no output 1; they count from 0"},
        {"wire elsewhere>a", "elsewhere and a are not both on this page"},
        {"block number Axis control=pad:9/1", "none"},
        {"wire number>a", "the points of number and a are of different types"},
        {"wire a>m", "none"},
        {"wire a>m", "input 0 of m has a wire already"},
        {"set pad 1 1", "\"1\" is not PAGE/USAGE"},
        {"set pad 9/1 0.5", "0.5 is no whole number"},
        {"wait nan", "nan is not a number, or out of range"},
        {"block b Button control=pad:1", "\"1\" is not PAGE/USAGE"},
        {"block b Button control=pad", "\"\" is not PAGE/USAGE"},
        {"device flat 1:2 a b 0509190129081500250175019508 8102", "the descriptor has no collection"},
        {"block b Toggel", "there is no block type Toggel"},
        {"block b Page", "there is no block type Page"},
        {"block b AND Inputs=3", "AND has no setting Inputs; it has \"Input Count\""},
        {"page P Reset=1", "Page has no setting Reset; it has Title, ResetBeforeEnable, ResetBeforeDisable"},
        {"block b Modifier", "Modifier lacks a setting or refuses one: Name is nil"},
        {"require a m MAYBE", "MAYBE is neither ON nor OFF"},
        {"require m a ON", "a is no Modifier block"},
        {"layout dvorak", "dvorak is neither us nor accents"},
        {"# a 5\" disk", "none"},
        {"end", "there is no group to end"},
        {"quit /usr/bin/mail", "/usr/bin/mail does not run"},
        {"programming /nowhere", "/nowhere holds no programming. "},
    };
    for (const auto &each : cases)
        EXPECT_EQ(problemOf(scenario, each.line), each.problem) << each.line;
}

TEST(Scenario, HelpListsTheBlocksWithTheirSettings)
{
    testMachine();
    EXPECT_THAT(Scenario::help().toStdString(),
                testing::HasSubstr("AND  (2 in, 1 out)\n    \"Input Count\"=2  (at least 1, at most 5)\n"));
}

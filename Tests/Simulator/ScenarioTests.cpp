#include "Simulator/Scenario.h"

#include "Support/TestMachine.h"

#include <gtest/gtest.h>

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
    scenario.perform("block a Toggle");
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
        {"end", "there is no group to end"},
        {"quit /usr/bin/mail", "/usr/bin/mail does not run"},
        {"programming /nowhere", "/nowhere holds no programming. "},
    };
    for (const auto &each : cases)
        EXPECT_EQ(problemOf(scenario, each.line), each.problem) << each.line;
}

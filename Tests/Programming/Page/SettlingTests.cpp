#include "Support/Programming.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

TEST(Settling, BlocksWithMemoryKeepTheirStateAndTakeTheNextPress)
{
    const struct {
        const char *type;
        QVariantMap settings = {};
        bool takesNumbers = false;
    } cases[] = {{"Toggle"},
                 {"BooleanLatch"},
                 {"BooleanGroup"},
                 {"Counter"},
                 {"MultiClick", {{"ClickCount", 1}}},
                 {"RandomNumber", {{"PreventsRepeats", true}}},
                 {"Accumulator", {}, true},
                 {"IntegerCalcDelta", {}, true},
                 {"Strobe", {}, true}};
    for (const auto &each : cases) {
        const Programming programming(
            {{"key", "TestSource"}, {"number", "IntegerConstant"}, {"block", each.type, each.settings}},
            {"key>number", each.takesNumbers ? "number>block" : "key>block"});
        const qint32 before = programming.output("block");
        programming.settle("key", 1);
        EXPECT_EQ(programming.output("block"), before) << each.type;
        programming.settle("key", 0);
        programming.send("key", 1);
        EXPECT_NE(programming.output("block"), before) << each.type;
    }
}

TEST(Settling, AMissedOffComesBeforeTheNextOn)
{
    const Programming programming({{"key", "TestSource"}, {"actor", "TestActor"}}, {"key>actor"});
    programming.send("key", 1);
    programming.settle("key", 0);
    programming.send("key", 1);
    EXPECT_THAT(programming.block<TestActorElement>("actor").acted, ElementsAre(1, 0, 1));
}

TEST(TimersOfBlocks, GoOnWhileAMenuIsOpen)
{
    const Programming programming({{"key", "TestSource"}, {"pulse", "Pulse", {{"PulseWidth", 0.5}}}},
                                  {"key>pulse"});
    testMachine().mainLoop().beginModal();
    programming.send("key", 1);
    testMachine().advance(0.6);
    EXPECT_EQ(programming.output("pulse"), 0);
    testMachine().mainLoop().endModal();
}

} // namespace

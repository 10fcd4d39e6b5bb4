#include "Support/Programming.h"

#include "Support/TestMachine.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/Log.h"
#include "Programming/Timing/TimingElement.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

constexpr qint32 none = noValue;

struct LogicCase {
    const char *type;
    std::vector<std::optional<qint32>> inputs; ///< nothing for one that is not connected
    qint32 result;
};

TEST(Logic, CombinesConnectedInputs)
{
    const std::optional<qint32> open;
    for (const LogicCase &each : std::vector<LogicCase>{{"AND", {1, 1, open}, 1},
                                                        {"AND", {1, 0}, 0},
                                                        {"AND", {open, open}, 0},
                                                        {"OR", {0, 1}, 1},
                                                        {"OR", {open, open}, 0},
                                                        {"XOR", {1, 0, 0}, 1},
                                                        {"XOR", {1, 1, 0}, 0},
                                                        {"XOR", {1, 1, 1}, 0},
                                                        {"XOR", {none, 1}, none},
                                                        {"AND", {1, none}, none},
                                                        {"NOT", {0}, 1},
                                                        {"NOT", {1}, 0},
                                                        {"NOT", {none}, none},
                                                        {"NOT", {open}, 0}}) {
        std::vector<Programming::Block> blocks{
            {"result", each.type, {{"Input Count", uint(each.inputs.size())}}}};
        QStringList wires;
        for (size_t i = 0; i < each.inputs.size(); ++i) {
            const QString name = QString("source%1").arg(i);
            blocks.push_back({name, "TestSource"});
            if (each.inputs[i])
                wires << QString("%1>result:%2").arg(name).arg(i);
        }
        const Programming programming(blocks, wires);
        for (size_t i = 0; i < each.inputs.size(); ++i)
            programming.block<TestSourceElement>(QString("source%1").arg(i)).next =
                each.inputs[i].value_or(0);
        programming.page().resetChildValues();
        RootGroup::defaultRootGroup()->pageController()->updatePages();
        EXPECT_EQ(programming.output("result"), each.result) << each.type << " of " << each.inputs.size();
    }
}

TEST(Logic, KeepsWiresWhenInputsGo)
{
    const Programming programming(
        {{"x", "TestSource"}, {"y", "TestSource"}, {"z", "TestSource"}, {"and", "AND", {{"Input Count", 4}}}},
        {"x>and:0", "y>and:2", "z>and:3"});
    const auto sources = [&] {
        QStringList names;
        for (const ActionElement *source : programming.block("and").connections().conditionElements())
            for (const char *name : {"x", "y", "z"})
                if (source == &programming.block(name))
                    names << name;
        return names.join("");
    };
    const auto undo = CorvaneUndoManager::currentUndoManager();
    undo->endTurn();
    EXPECT_TRUE(programming.block("and").doChange("Input Count", 2u));
    undo->endTurn();
    EXPECT_EQ(sources(), "xy");
    undo->undo();
    EXPECT_EQ(programming.block("and").connections().inputCount(), 4u);
    EXPECT_EQ(sources(), "xyz");
    EXPECT_FALSE(programming.block("and").doChange("Input Count", 6u));
}

TEST(Toggle, FlipsOnlyWhenItsInputTurnsOn)
{
    Programming programming(
        {{"key", "TestSource"}, {"reset", "TestSource"}, {"toggle", "Toggle", {{"HasResetInput", true}}}},
        {"key>toggle", "reset>toggle:1"});
    const struct {
        const char *source;
        qint32 value, result;
    } steps[] = {{"key", 1, 1}, {"key", 0, 1}, {"key", 1, 0},   {"key", 0, 0}, {"key", 1, 1}, {"reset", 1, 0},
                 {"key", 0, 0}, {"key", 1, 0}, {"reset", 0, 0}, {"key", 0, 0}, {"key", 1, 1}};
    for (const auto &step : steps) {
        programming.send(step.source, step.value);
        EXPECT_EQ(programming.output("toggle"), step.result) << step.source << step.value;
    }
}

TEST(Toggle, ReadsOlderResetValues)
{
    const auto toggle = ActionElement::actionElementWithDictionary({{"Type", "Toggle"}, {"ResetValue", 1}});
    ASSERT_TRUE(toggle);
    EXPECT_EQ(toggle->connections().inputCount(), 2u);
    const QVariantMap written = toggle->dictRepresentation();
    EXPECT_EQ(written.value("InitialValue"), 1);
    EXPECT_EQ(written.value("HasResetInput"), true);
    EXPECT_FALSE(written.contains("ResetValue"));
}

TEST(Latch, LosesItsResetWireOnlyUntilUndo)
{
    const Programming programming(
        {{"on", "TestSource"}, {"reset", "TestSource"}, {"latch", "BooleanLatch", {{"HasResetInput", true}}}},
        {"on>latch:0", "reset>latch:2"});
    ActionElement &latch = programming.block("latch");
    const auto undo = CorvaneUndoManager::currentUndoManager();
    undo->endTurn();
    latch.doChange("HasResetInput", false);
    undo->endTurn();
    EXPECT_EQ(latch.connections().inputCount(), 2u);
    undo->undo();
    ASSERT_EQ(latch.connections().inputCount(), 3u);
    EXPECT_EQ(&latch.connections().inputAtIndex(2)->outputConnection()->element(),
              &programming.block("reset"));
    EXPECT_EQ(&latch.connections().inputAtIndex(0)->outputConnection()->element(), &programming.block("on"));
}

TEST(Latch, PrefersOnAndForgetsHeldInputs)
{
    Programming programming({{"on", "TestSource"}, {"off", "TestSource"}, {"latch", "BooleanLatch"}},
                            {"on>latch:0", "off>latch:1"});
    programming.send("on", 1);
    EXPECT_EQ(programming.output("latch"), 1);
    programming.send("off", 1);
    EXPECT_EQ(programming.output("latch"), 0);
    programming.block<TestSourceElement>("on").next = 1;
    programming.block("on").requestPageUpdates();
    programming.send("off", 1);
    EXPECT_EQ(programming.output("latch"), 1);
}

TEST(Delay, TurnsOnLater)
{
    const struct {
        int cancelAction;
        double releasedAfter; ///< seconds
        int pulses;           ///< how often the output turned ON
    } cases[] = {{0, 0.5, 0}, {1, 0.5, 1}, {0, 2, 1}, {1, 2, 1}};
    for (const auto &each : cases) {
        Programming programming(
            {{"key", "TestSource"},
             {"delay", "Delay", {{"Duration", 1.0}, {"Cancel Action", each.cancelAction}}},
             {"count", "Toggle"}},
            {"key>delay", "delay>count"});
        programming.send("key", 1);
        EXPECT_EQ(programming.output("delay"), 0);
        testMachine().advance(each.releasedAfter);
        EXPECT_EQ(programming.output("delay"), each.releasedAfter > 1);
        programming.send("key", 0);
        testMachine().advance(5);
        EXPECT_EQ(programming.output("delay"), 0);
        EXPECT_EQ(programming.output("count"), each.pulses) << each.cancelAction << " " << each.releasedAfter;
    }
}

/// Starts its timer for one firing each time it is evaluated, which is what its firing leads to.
class AlarmElement : public TimingElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool) override
    {
        startTimer(interval);
        return true;
    }
    bool handleTimer() override
    {
        ++firings;
        requestPageUpdates();
        return false;
    }
    double interval = 1;
    int firings = 0;
};
const ElementClass AlarmElement::classObject{
    "AlarmElement", TimingElement::classObject, makeElement<AlarmElement>, {.type = "Alarm"}};

TEST(Timing, GoesOnWhenItsOwnPassStartsItAgain)
{
    const Programming programming({{"alarm", "Alarm"}}, QStringList());
    auto &alarm = programming.block<AlarmElement>("alarm");
    alarm.requestPageUpdates();
    RootGroup::defaultRootGroup()->pageController()->updatePages();
    testMachine().advance(10.5);
    EXPECT_EQ(alarm.firings, 10);
    // No interval makes it spin.
    alarm.interval = -1;
    testMachine().advance(1);
    EXPECT_LE(alarm.firings, 10 + 101);
}

TEST(BlockSettings, AreReadWithTheirLimits)
{
    const struct {
        QVariantMap dictionary;
        const char *refusal; ///< null when the block is made
        const char *key;
        QVariant written;
    } cases[] = {
        {{{"Type", "Delay"}, {"Duration", -2}}, nullptr, "Duration", 0.0},
        {{{"Type", "Delay"}, {"Cancel Action", 2}},
         "cancelAction <= DelayElement_Continue failed",
         nullptr,
         {}},
        {{{"Type", "Delay"}, {"Duration", QVariantList()}},
         "object does not respond to doubleValue",
         nullptr,
         {}},
        {{{"Type", "AND"}, {"Input Count", 9}}, nullptr, "Input Count", 5},
        {{{"Type", "AND"}, {"Input Count", 0}}, nullptr, "Input Count", 1},
        {{{"Type", "AND"}, {"Input Count", "3"}},
         "object does not respond to unsignedIntegerValue",
         nullptr,
         {}},
        {{{"Type", "Modifier"}}, "Name is nil", nullptr, {}},
        {{{"Type", "Modifier"}, {"Name", "M"}, {"Scope", 3}},
         "[object intValue] <= ModifierElement_Page failed",
         nullptr,
         {}},
        {{{"Type", "Toggle"}, {"Identifier", "18446744073709551360"}},
         nullptr,
         "Identifier",
         "18446744073709551360"},
        {{{"Type", "Toggle"}, {"Location", 5}}, "object is not a text", nullptr, {}},
        {{{"Type", "Toggle"}, {"Location", "{1e400, 20}"}}, nullptr, "Location", "{0, 20}"},
        {{{"Type", "Toggle"}, {"Location", "{0.1, -33.333333333333336}"}},
         nullptr,
         "Location",
         "{0.1, -33.333333333333336}"},
        {{{"Type", "No such type"}, {"Secret", "typed text"}},
         "newElement != nil failed with Class , Type No such type, Identifier ",
         nullptr,
         {}},
    };
    for (const auto &each : cases) {
        LogCapture log;
        const auto element = ActionElement::actionElementWithDictionary(each.dictionary);
        EXPECT_EQ(element == nullptr, each.refusal != nullptr) << qPrintable(log.messages().join("\n"));
        if (each.refusal) {
            EXPECT_EQ(log.messages().value(0), each.refusal);
        } else if (element) {
            EXPECT_EQ(element->dictRepresentation().value(each.key), each.written);
        }
    }
}

} // namespace

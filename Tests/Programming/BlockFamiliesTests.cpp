#include "Support/Programming.h"
#include "Support/TestMachine.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/Log.h"
#include "Programming/Arithmetic/MappingElements.h"
#include "Programming/Arithmetic/NumberTestElements.h"
#include "Programming/Logic/BooleanGroupElement.h"

#include <QJsonDocument>
#include <QJsonObject>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

QString textOf(qint32 value) { return value == noValue ? "none" : QString::number(value); }

/// The members of a JSON object, with ' for ".
QVariantMap settingsOf(const char *text)
{
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson("{" + QByteArray(text).replace('\'', '"') + "}", &error);
    EXPECT_EQ(error.error, QJsonParseError::NoError) << text;
    return document.object().toVariantMap();
}

/// The settings of a new block from the palette, with some changed.
QVariantMap newBlock(const char *type, const char *settings)
{
    QVariantMap dictionary;
    if (QString(type) == "JoystickAxisCalib")
        dictionary = ActionElement::defaultDictionary(AxisCalibElement::classObject);
    dictionary.insert({{"Type", type}, {"Input Count", QString(type) == "Comparator" ? 2 : 1}});
    dictionary.insert(settingsOf(settings));
    return dictionary;
}

std::shared_ptr<ActionElement> made(const char *type, const char *settings = "")
{
    return ActionElement::actionElementWithDictionary(newBlock(type, settings));
}

/// Gives each value once, however many sweeps follow, as a device's control does.
template <ConnectionType type>
class WireSource : public TestSourceElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    WireSource() { next = sent; }
    std::span<const ConnectionRow> outputRows() const override { return classOf().outputs(); }
    void determineInitialValue() override { setOutput(0, false); }
    bool updateOutputValue(bool actionsEnabled) override
    {
        return next != sent && setOutput(std::exchange(next, sent), actionsEnabled);
    }

private:
    static constexpr qint32 sent = 123456789;
};
template <>
const ElementClass WireSource<ConnectionType::Binary>::classObject{
    "SwitchSource",
    ActionElement::classObject,
    makeElement<WireSource>,
    {.type = "Switch", .outputs = {binaryPoint}}};
template <>
const ElementClass WireSource<ConnectionType::Integer>::classObject{
    "NumberSource",
    ActionElement::classObject,
    makeElement<WireSource>,
    {.type = "Number", .outputs = {integerPoint}}};

QStringList received;

/// Notes every value that arrives, also the same one again.
template <ConnectionType type>
class Probe : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool) override
    {
        if (input().isFresh())
            received << textOf(input().value());
        return false;
    }
};
template <>
const ElementClass Probe<ConnectionType::Binary>::classObject{
    "SwitchProbe",
    ActionElement::classObject,
    makeElement<Probe>,
    {.type = "SwitchProbe", .inputs = {binaryPoint}}};
template <>
const ElementClass Probe<ConnectionType::Integer>::classObject{
    "NumberProbe",
    ActionElement::classObject,
    makeElement<Probe>,
    {.type = "NumberProbe", .inputs = {integerPoint}}};

QString kindOf(const SingleConnection &point)
{
    return point.type() == ConnectionType::Binary ? "Switch" : "Number";
}

/// One block with a probe behind it and sources "a" to "d" at those of its inputs that the script uses.
std::unique_ptr<Programming> wired(const char *type, const char *settings, const QString &script)
{
    const auto sample = made(type, settings);
    if (!sample)
        return nullptr;
    std::vector<Programming::Block> blocks{{"it", type, newBlock(type, settings)},
                                           {"probe", kindOf(sample->output()) + "Probe"}};
    QStringList wires{"it>probe"};
    for (size_t i = 0; i < sample->connections().inputCount(); ++i)
        if (const QString name = QChar(char('a' + i)); script.contains(name + "=")) {
            blocks.push_back({name, kindOf(sample->input(i))});
            wires << QString("%1>it:%2").arg(name).arg(i);
        }
    auto programming = std::make_unique<Programming>(blocks, wires);
    received.clear();
    return programming;
}

/// In a script, "a=1" sends a value to the first input and "+0.5" lets seconds pass. Behind ">" stands all
/// that the block sends meanwhile; without it, it sends nothing.
struct Script {
    const char *type, *settings, *script;
};

void expectRuns(std::initializer_list<Script> runs)
{
    for (const Script &run : runs) {
        const auto programming = wired(run.type, run.settings, run.script);
        ASSERT_TRUE(programming) << run.type << " " << run.settings;
        QStringList seen;
        for (const QString &step : QString(run.script).split(' ')) {
            const QString cause = step.section('>', 0, 0), value = cause.section('=', 1);
            if (cause.startsWith('+'))
                testMachine().advance(cause.toDouble());
            else
                programming->send(cause.first(1), value == "none" ? noValue : value.toInt());
            seen << cause + (received.isEmpty() ? "" : ">") + received.join(',');
            received.clear();
        }
        EXPECT_EQ(seen.join(' '), QString(run.script)) << run.type << " " << run.settings;
    }
}

TEST(BlockFamilies, Timing)
{
    expectRuns({
        {"Auto-Repeater", "'RepeaterValue':2", "a=1>1 +0.24 +0.02>0 +0.34>1 a=0>0 +5 a=1>1 +0.3>0 a=0 +5"},
        {"Auto-Repeater", "'RepeaterValue':0", "a=1 +5"},
        {"Auto-Repeater", "'RepeaterValue':500", "a=1>1 +0.07>0,1,0,1"},
        {"Rate", "", "a=-3 +1 a=5>1 +0.21>0,1 a=10 +0.03 +0.02>0 a=0 +5 a=45>1 +0.04>0,1 a=none>0 +5"},
        {"Strobe", "", "a=3>1 +0.12>0,1 a=2 a=0 +0.34>0,1,0,1,0,1,0 +5 a=1>1 +5>0 a=1 +5"},
        {"Strobe", "'StrobeElement_ReportAll':true", "a=1>1 a=1 +5>0,1,0"},
        {"Strobe", "'StrobesPerSecond':0.005", "a=3 +500"},
        {"MultiClick", "", "a=1 a=0 +0.6 a=1 a=0 +0.5 a=1>1 +5 a=0>0 a=1 a=0"},
        {"MultiClick", "'OffMode':0,'ClickCount':3", "a=1 a=0 a=1 a=0 a=1>1,0 a=0"},
        {"MultiClick", "'OffMode':2,'ClickInterval':1", "a=1 a=0 a=1>1 +0.2 a=0 +0.9 +0.2>0"},
        {"MultiClick", "'OffMode':3,'ClickInterval':1", "a=1 a=0 a=1>1 +0.5 a=0 +5 a=1 +0.9 +0.2>0"},
        {"MultiClick", "'OffMode':4,'ClickInterval':1", "a=1 a=0 a=1>1 +5 a=0 +0.5 a=1 +5 a=0 +0.9 +0.2>0"},
        {"MultiClick", "'OffMode':2,'ClickInterval':-1,'ClickCount':1", "a=1>1 +5>0"},
        {"Dwell", "", "a=1>1 +2 a=0 +0.5 a=1 +5 a=0 +0.9 +0.2>0"},
        {"Dwell", "'DwellTime':-1", "a=1>1 a=1 a=0>0"},
        {"Pulse", "", "a=1>1 +0.2 a=0 a=1 +0.7 +0.2>0 a=1 +5 a=0 a=1>1"},
        {"Pulse", "'PulseAll':true", "a=1>1 +2>0 a=1>1"},
        {"Pulse", "'PulseWidth':0", "a=1>1,0 a=0"},
        {"TestRepeatingNumberElement", "", "a=1>21 +0.6>21,21 a=0>0 +5"},
    });
}

TEST(BlockFamilies, Switching)
{
    expectRuns({
        {"BooleanGate", "", "a=1>1 a=1 a=0>0"},
        {"BooleanGate", "", "a=1 b=1>1 b=none a=0 b=1>0"},
        {"IntegerGate", "", "a=4 b=1>4 a=4>4 b=0 a=5"},
        {"IntegerGate", "'HasOffValue':true,'OffValue':7", "a=4 b=1>4 b=0>7 a=5"},
        {"BooleanMux", "", "a=1 c=1>1 b=1 c=0 b=0>0"},
        {"IntegerMux", "", "a=5 b=6>6 b=6>6 c=1>5 b=7 c=none>7"},
        {"IntegerMux", "", "a=5>5 b=6"},
        {"IntegerConstant", "'OnValue':10,'OffValue':20", "a=1>10 a=none a=0>20 a=0"},
        {"IntegerConstant", "'OnValue':5,'OffValue':5", "a=1 a=0"},
        {"Value Selector", "'Value Set':{'Range Array':['{ 3, 1 }','{ 5, 3 }']}",
         "a=2 a=3>1 a=4>0 a=7>1 a=6 a=8>0 a=none>none"},
        {"Axis Limit", "'Lower Limit':10,'Upper Limit':20", "a=9 a=10>1 a=20 a=21>0 a=none>none"},
        {"Axis Limit", "'Lower Limit':20,'Upper Limit':10,'ReportAll':true", "a=10>1 a=11>0 a=19>0 a=20>1"},
        {"NumberExchange", "'ExchangeDict':{'3':10,'300':-1}",
         "a=3>10 a=3>10 a=4>4 a=300>-1 a=-3>-3 a=none>none"},
        {"ViewHatButtons", "", "a=1>1 d=1>2 c=1>1 d=0>8 b=1>7 a=0>6 c=2>5 d=1>4 b=none>3 d=0>0 d=0"},
        {"BooleanGroup", "", "a=1>1 a=0 a=1"},
    });
}

TEST(BlockFamilies, Arithmetic)
{
    expectRuns({
        {"IntegerSum", "'Input Count':3,'UseValueOffset':true,'ValueOffset':-2.5",
         "a=5>2 b=7>9 b=7>9 a=none>4 a=none"},
        {"IntegerSum", "'Input Count':2", "a=2147483647>2147483647 b=2>-2147483647"},
        {"IntegerDifference", "'Input Count':2,'UseValueOffset':true,'ValueOffset':3",
         "a=10>7 a=10 b=2>5 b=none>7"},
        {"IntegerDifference", "'Input Count':3", "a=10"},
        {"IntegerProduct", "'Input Count':2,'UseValueOffset':true,'ValueOffset':0.5", "a=3>0 b=5>8 a=-3>-8"},
        {"IntegerProduct", "'Rounding':1,'UseValueOffset':true,'ValueOffset':2.5",
         "a=-3>-7 a=1000000000>none"},
        {"IntegerQuotient", "'Input Count':2,'Rounding':2", "a=7>7 b=2>3 a=-7>-4 a=-8>-4 b=none>none"},
        {"IntegerQuotient", "'UseValueOffset':true,'ValueOffset':0.0000005", "a=7>7"},
        {"IntegerRemainder", "'Input Count':2", "a=-7>0 b=3>-1 b=-3>-1 a=7>1"},
        {"IntegerRemainder", "'Input Count':2,'IntegerRemainderElementProperty_OutputSignType':1",
         "a=-7>0 b=3>1 b=-3>-1"},
        {"IntegerRemainder", "'Input Count':2,'UseValueOffset':true,'ValueOffset':5", "a=17>2 b=2>4"},
        {"Comparator", "'Operation':0", "a=1>1 b=1>0 b=2 b=none>none"},
        {"Comparator", "'Operation':1,'ReportAll':true", "a=1>1 b=1>1 b=2>0"},
        {"Comparator", "", "a=1>0 b=1>1 b=2>0"},
        {"Comparator", "'Operation':3", "a=1>0 b=1>1 b=2"},
        {"Comparator", "'Operation':4", "a=1 b=1 b=2>1"},
        {"JoystickAxisCalib", "", "a=-5>0 a=100>119 a=108>128 a=148>128 a=200>190 a=999>255 a=none>none"},
        {"JoystickAxisCalib", "'LowerOutputLimit':255,'UpperOutputLimit':0", "a=0>255 a=130>127 a=255>0"},
        {"JoystickAxisCalib",
         "'UseCenterValue':false,'LowerInputLimit':100,'UpperInputLimit':0,'UpperOutputLimit':10", "a=55>6"},
    });
}

TEST(BlockFamilies, Counting)
{
    expectRuns({
        {"Accumulator", "'MinimumValue':0,'MaximumValue':9",
         "a=8>8 a=3>9 a=0>9 a=-20>0 a=4>4 b=1>0 a=4 b=0 a=2>2"},
        {"Accumulator", "'MinimumValue':0,'MaximumValue':9,'LimitBehavior':2", "a=8>8 a=3>1 a=-3>8 a=27>5"},
        {"Accumulator", "'MinimumValue':0,'MaximumValue':9,'LimitBehavior':1,'InitialValue':5",
         "a=3>8 a=3>6 a=-5>1 a=-3>4"},
        {"Accumulator", "'MinimumValue':9,'MaximumValue':0,'InitialValue':5", "a=2>3"},
        {"Accumulator", "'MaximumValue':70000", "a=1>1 a=2147483647>65535"},
        {"Counter", "'Increment':-3", "a=1>3 a=1 a=0 a=1>5 a=0 a=1 b=1>2 c=1>0 a=0 a=1 c=0"},
        {"Counter", "'Increment':3,'Rollover':true", "b=1>5 b=0 b=1>2 a=1>5 a=0 a=1>0"},
        {"Counter", "'InitialValue':3,'FinalValue':2,'Rollover':true,'ResetToInitial':true",
         "a=1 b=1>2 b=0 b=1>3"},
        {"Counter", "'InitialValue':5,'Increment':2147483647,'MaximumValue':9", "a=1>9"},
        {"IntegerDelta", "'Delta':2",
         "a=3>1,0 a=4>1,0 a=5 a=4 a=5 a=10>1,0,1,0,1,0 a=none>none a=50 a=52>1,0"},
        {"IntegerDelta", "'Delta':-1,'IgnoreBigDeltas':true,'BigDelta':-10",
         "a=5 a=3>1,0,1,0 a=-50 a=-51>1,0"},
        {"IntegerCalcDelta", "", "a=10>10 a=13>3 a=16>3 a=none a=15>-1 b=1>0 a=40 b=0 a=42>2"},
        {"IntegerCalcDelta", "'IgnoreZeroInputs':true", "a=5>5 a=0 a=7>7"},
        {"RandomNumber", "'MaximumValue':2,'PreventsRepeats':true", "a=1>2 a=0 a=1>1 a=1>2 a=none"},
        {"RandomNumber", "'MinimumValue':10,'PreventsRepeats':true,'GenerateOffValue':true", "a=1>10 a=0>10"},
    });
}

TEST(BlockFamilies, AJumpGivesNoMoreThanAThousandPulses)
{
    const auto programming = wired("IntegerDelta", "", "a=");
    const LogCapture log;
    programming->send("a", 1'000'000'000);
    EXPECT_EQ(received.count("1"), 1000);
    EXPECT_EQ(programming->output("it"), 0);
    EXPECT_EQ(log.messages().size(), 1);
    programming->send("a", 1'000'000'001);
    EXPECT_EQ(received.count("1"), 1001);
}

TEST(BlockFamilies, AStepThatHadBegunIsForgottenWhenThePageIsReset)
{
    const auto programming = wired("IntegerDelta", "'Delta':2", "a=");
    programming->send("a", 1);
    programming->page().resetChildValues();
    programming->send("a", 1);
    EXPECT_EQ(received.count("1"), 0);
}

TEST(BlockFamilies, ReadAndWriteTheirSettings)
{
    const struct {
        const char *type, *read,
            *written; ///< null is for a key that is left out; nothing for a refused block
    } cases[] = {
        {"Auto-Repeater", "'Repeats Per Second':4,'DisplaySecondsPerRepeat':true",
         "'RepeaterValue':-0.25,'Repeats Per Second':4,'DisplaySecondsPerRepeat':true"},
        {"Auto-Repeater", "'RepeaterValue':50,'Repeats Per Second':[]", "'RepeaterValue':30"},
        {"Strobe", "'StrobesPerSecond':100", "'StrobesPerSecond':30"},
        {"MultiClick", "'OffMode':5", nullptr},
        {"IntegerSum", "'Input Count':9,'ValueOffset':2,'Rounding':7",
         "'Input Count':4,'ValueOffset':null,'UseValueOffset':null,'Rounding':2"},
        {"Comparator", "'Operation':-1", nullptr},
        {"Accumulator", "'LimitBehavior':3,'InitialValue':[]", "'LimitBehavior':0,'InitialValue':0"},
        {"Counter", "'InitialValue':7,'FinalValue':2,'Rollover':true",
         "'MinimumValue':2,'MaximumValue':7,'FinalValue':2,'Rollover':true,'ResetToInitial':null"},
        {"NumberExchange", "'ExchangeDict':{'1':'7'}", "'ExchangeDict':{'1':7}"},
        {"NumberExchange", "'ExchangeDict':{}", "'ExchangeDict':null"},
        {"NumberExchange", "'ExchangeDict':{'1':[]}", nullptr},
        {"BooleanGroup", "'Identifiers':[[],'512']", "'Identifiers':[512],'InputLocksOutput':null"},
        {"Value Selector", "'Value Set':[]", nullptr},
        {"Value Selector", "'Value Set':{'Range Array':['{12,3','{ 0, 10 }',7,'{ 10, 2 }','{ -5, 3 }']}",
         "'Value Set':{'Range Array':['{ -5, 3 }','{ 0, 15 }']}"},
        {"Value Selector", "'Value Set':{'Range Array':['{ 5, -3 }']}",
         "'Value Set':{'Range Array':['{ 0, 0 }']}"},
    };
    const LogCapture log;
    for (const auto &each : cases) {
        const auto block = made(each.type, each.read);
        ASSERT_EQ(bool(block), bool(each.written)) << each.type << " " << each.read;
        if (!block)
            continue;
        const QVariantMap written = block->dictRepresentation(), expected = settingsOf(each.written);
        for (const QString &key : expected.keys())
            EXPECT_TRUE(expected[key].isNull() ? !written.contains(key)
                                               : areEqual(written[key], expected[key]))
                << each.type << " " << each.read << ": " << qPrintable(key);
    }
}

TEST(BlockFamilies, AClearedRateStaysCleared)
{
    for (const char *unit : {"'RepeaterValue':2", "'RepeaterValue':-2"}) {
        const auto repeater = made("Auto-Repeater", unit);
        repeater->doChange("RepeaterElementProperty_RepeaterMagnitude", 0.0);
        const auto reread = ActionElement::actionElementWithDictionary(repeater->dictRepresentation());
        EXPECT_TRUE(reread->settingsToolTip().startsWith("Rate: 0 ")) << unit;
        EXPECT_EQ(reread->settingsToolTip(), repeater->settingsToolTip());
    }
}

TEST(BlockFamilies, ShowTheirSettings)
{
    const struct {
        const char *type, *settings, *face;
    } cases[] = {
        {"Auto-Repeater", "'RepeaterValue':-0.5", "Auto-Repeater  0.5 s"},
        {"MultiClick", "", "Pulse Count     2 @ 0.5 s"},
        {"IntegerDifference", "'UseValueOffset':true,'ValueOffset':-2.5", "Subtraction+ 3"},
        {"IntegerQuotient", "'UseValueOffset':true,'ValueOffset':2.5", "Division÷ 2.50"},
        {"Counter", "'MinimumValue':9", "9...5 from 0 by -1"},
        {"Axis Limit", "'Lower Limit':11,'Upper Limit':10", "Range: 0...255"},
        {"Axis Limit", "'Lower Limit':200,'Upper Limit':0", "Range: 0 or 200...255"},
        {"Value Selector", "'Value Set':{'Range Array':['{ -1, 2000000000 }']}",
         "-1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19"},
    };
    for (const auto &each : cases) {
        const ElementImageBuilder face = made(each.type, each.settings)->imageBuilder();
        EXPECT_EQ(face.backgroundPrimaryValue + face.backgroundTertiaryValue, each.face);
    }
}

TEST(BlockFamilies, TellTheirRanges)
{
    const struct {
        const char *type, *settings;
        qint32 a[2], b[2], range[2];
    } cases[] = {
        {"IntegerSum", "", {0, 2'000'000'000}, {-1, 2'000'000'000}, {-1, 2147483647}},
        {"IntegerDifference", "'UseValueOffset':true,'ValueOffset':10", {0, 255}, {0, 100}, {-110, 245}},
        {"IntegerProduct", "'UseValueOffset':true,'ValueOffset':-2", {-3, 2}, {-5, 4}, {-30, 24}},
        {"IntegerQuotient", "", {0, 255}, {-10, -2}, {-128, -26}},
        {"IntegerRemainder",
         "'IntegerRemainderElementProperty_OutputSignType':1",
         {0, 1},
         {-10, 10},
         {-9, 9}},
        {"IntegerRemainder", "", {-100, 100}, {5, 5}, {-4, 4}},
        {"IntegerMux", "", {10, 20}, {0, 5}, {0, 20}},
        {"IntegerCalcDelta", "", {10, 20}, {}, {-10, 10}},
        {"NumberExchange", "'ExchangeDict':{'3':10,'4':-1}", {0, 7}, {}, {-1, 10}},
    };
    for (const auto &each : cases) {
        QVariantMap settings = settingsOf(each.settings);
        settings.insert("Input Count", 2);
        QStringList wires{"a>it"};
        if (each.b[1])
            wires << "b>it:1";
        const Programming programming(
            {{"a", "IntegerConstant", {{"OnValue", each.a[0]}, {"OffValue", each.a[1]}}},
             {"b", "IntegerConstant", {{"OnValue", each.b[0]}, {"OffValue", each.b[1]}}},
             {"it", each.type, settings}},
            wires);
        const ActionElement &block = programming.block("it");
        EXPECT_EQ(std::pair(block.minimumOutputValue(), block.maximumOutputValue()),
                  std::pair(each.range[0], each.range[1]))
            << each.type;
    }
    const Programming loop({{"sum", "IntegerSum", {{"Input Count", 1}}}, {"gate", "IntegerGate"}},
                           {"sum>gate", "gate>sum"});
    EXPECT_EQ(loop.block("sum").maximumOutputValue(), 255);
}

/// There are 2^60 ways from the last block to the first.
TEST(BlockFamilies, TellTheirRangesHoweverOftenWiresPartAndMeet)
{
    std::vector<Programming::Block> blocks{{"stage0", "IntegerConstant", {{"OnValue", 7}, {"OffValue", -3}}}};
    QStringList wires;
    for (int i = 0; i < 60; ++i) {
        const QString before = QString("stage%1").arg(i), stage = QString("stage%1").arg(i + 1);
        blocks.insert(blocks.end(), {{"gate" + stage, "IntegerGate"}, {stage, "IntegerMux"}});
        wires << before + ">gate" + stage << before + '>' + stage << "gate" + stage + '>' + stage + ":1";
    }
    const Programming programming(blocks, wires);
    const ActionElement &last = programming.block("stage60");
    EXPECT_EQ(std::pair(last.minimumOutputValue(), last.maximumOutputValue()), std::pair(-3, 7));
}

TEST(BlockFamilies, AConstantNeedsNoInput)
{
    const auto programming = wired("IntegerConstant", "'OnValue':5,'OffValue':5", "");
    EXPECT_EQ(programming->block("probe").input().value(), 5);
    programming->block("it").doChange("OnValue", 6);
    programming->block("it").doChange("OffValue", 6);
    EXPECT_EQ(received, QStringList{"6"});
}

TEST(BlockFamilies, CalibrationTellsOfValuesThatItHasStored)
{
    const auto programming = wired("JoystickAxisCalib", "", "a=");
    auto &calibration = programming->block<AxisCalibElement>("it");
    QList<qint32> seen;
    Observations observations;
    observations.observe(AxisCalibElementInputChanged,
                         [&](const Notification &) { seen << calibration.inputValue(); });
    calibration.setCalibrating(true);
    for (const qint32 value : {7, 7, noValue, 250})
        programming->send("a", value);
    EXPECT_EQ(seen, (QList<qint32>{7, 250}));
    EXPECT_TRUE(received.isEmpty());
}

TEST(BlockFamilies, SeveralAreEditedAsOne)
{
    const auto one =
        as<ValueSelectorElement>(made("Value Selector", "'Value Set':{'Range Array':['{1,9}']}"));
    const auto other = made("Value Selector", "'Value Set':{'Range Array':['{4,9}']}");
    const auto undo = CorvaneUndoManager::currentUndoManager();
    undo->endTurn();
    one->doRemoveIndex(6);
    undo->endTurn();
    const QVariantMap sets = PropertyHolder::commonPropertiesOfObjects({one, other});
    EXPECT_EQ(sets["Value Set"].value<IntValueSet>().ranges(), (std::vector<VXIntRange>{{4, 2}, {7, 3}}));
    EXPECT_EQ(sets["CommonValueSet"].value<IntValueSet>().ranges(), (std::vector<VXIntRange>{{1, 12}}));
    EXPECT_EQ(one->valueSet().lastIndex(), 9);
    undo->undo();
    EXPECT_TRUE(one->valueSet().containsIndex(6));

    const auto first =
        as<NumberExchangeElement>(made("NumberExchange", "'ExchangeDict':{'1':5,'2':6,'3':7}"));
    const auto second = made("NumberExchange", "'ExchangeDict':{'1':5,'2':9,'4':8}");
    QVariantMap table = PropertyHolder::commonPropertiesOfObjects({first, second})["ExchangeDict"].toMap();
    const QVariant mixed = nullMarker();
    EXPECT_TRUE(areEqual(table, QVariantMap{{"1", 5}, {"2", mixed}, {"3", mixed}, {"4", mixed}}));
    table.remove("3");
    table["1"] = 0;
    first->doChangeExchangeDictBy(table);
    EXPECT_TRUE(areEqual(first->dictRepresentation()["ExchangeDict"], QVariantMap{{"1", 0}, {"2", 6}}));
}

TEST(BlockFamilies, OneOfAGroupIsOn)
{
    const Programming programming(
        {{"x", "Switch"}, {"y", "Switch"}, {"one", "BooleanGroup"}, {"two", "BooleanGroup"}},
        {"x>one", "y>two"});
    SharedValueController &groups = RootGroup::defaultRootGroup()->sharedValueController();
    const quint64 group = groups.doAddValueWithName("Modes");
    auto &one = programming.block<BooleanGroupElement>("one");
    one.doAddIdentifiers({group});
    programming.block<BooleanGroupElement>("two").doAddIdentifiers({group});
    EXPECT_EQ(one.settingsToolTip(), "Group: Modes");
    const auto after = [&](const char *key, qint32 value) {
        programming.send(key, value);
        return textOf(programming.output("one")) + textOf(programming.output("two"));
    };
    EXPECT_EQ(after("x", 1), "10");
    EXPECT_EQ(after("y", 1), "01");

    one.doChange("InputLocksOutput", true);
    EXPECT_EQ(after("x", 1), "10");
    EXPECT_EQ(after("y", 1), "11");

    // The other takes over while it is disabled; its next press still counts.
    one.disable();
    after("x", 0);
    after("y", 1);
    one.enable();
    EXPECT_EQ(after("x", 1), "10");

    groups.resetSharedValueIdentifiers();
    const quint64 renewed = *one.valueIdentifiers().begin();
    EXPECT_EQ(groups.nameForIdentifier(renewed), "Modes");
    EXPECT_EQ(programming.page().exportDependencies().sharedValueIdentifiers, std::vector{renewed});
    groups.doRemoveValueWithIdentifier(renewed);
}

TEST(NumberTestElement, FollowsAnEditAtOnceWithoutActing)
{
    const Programming programming({{"number", "IntegerConstant", {{"OffValue", 15}}},
                                   {"range", "Axis Limit", {{"Lower Limit", 20}, {"Upper Limit", 30}}},
                                   {"selector", "Value Selector"},
                                   {"actor", "TestActor"}},
                                  {"number>range", "range>actor", "number>selector"});
    programming.block("range").doChange("Lower Limit", 10);
    programming.block<ValueSelectorElement>("selector").doAddIndex(15);
    EXPECT_EQ(programming.output("range"), 1);
    EXPECT_EQ(programming.output("selector"), 1);
    EXPECT_EQ(programming.output("actor"), 1);
    EXPECT_TRUE(programming.block<TestActorElement>("actor").acted.isEmpty());
}

} // namespace

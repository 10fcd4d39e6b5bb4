#include "Support/Programming.h"

#include "Basics/CorvaneResources.h"
#include "Basics/ProgramRole.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/MIDI/MIDISourceElement.h"
#include "Programming/Timing/TimingElement.h"
#include "Programming/VirtualDevices/VirtualDevice.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

#include <dlfcn.h>

using namespace Platform;

namespace
{

/// All that documents can hold.
// clang-format off
const char *const blockTypes[] = {
    "AbsoluteValue", "Accumulator", "AND", "AppleScript", "Application", "Auto-Repeater", "Axis",
    "Axis Limit", "Beep", "BooleanAppleScript", "BooleanFeature", "BooleanGate", "BooleanGroup",
    "BooleanLatch", "BooleanMux", "Button", "ButtonGroup", "Comparator", "Counter", "Cursor", "Delay",
    "Delta", "Device", "Dwell", "Finder", "Hatswitch", "IntegerAppleScript", "IntegerCalcDelta",
    "IntegerConstant", "IntegerDelta", "IntegerDifference", "IntegerGate", "IntegerMux", "IntegerProduct",
    "IntegerQuotient", "IntegerRemainder", "IntegerSum", "JoystickAxisCalib", "Keyboard Keys",
    "Keyboard String", "LightEmittingDiode", "MIDIAfterTouch", "MIDIAfterTouchOutput",
    "MIDIChannelPressure", "MIDIChannelPressureOutput", "MIDIControl", "MIDIControlOutput", "MIDINote",
    "MIDINoteGroup", "MIDINoteOutput", "MIDINoteVelocity", "MIDIPitchWheel", "MIDIPitchWheelOutput",
    "MIDIProgramChange", "MIDIProgramChangeOutput", "MIDIVariableAfterTouchOutput",
    "MIDIVariableControlOutput", "MIDIVariableNoteOutput", "MIDIVariableProgramChangeOutput", "Modifier",
    "Mouse Button", "MultiClick", "NOT", "NumberExchange", "NumberFeature", "OR", "Property", "Pulse",
    "RandomNumber", "Rate", "RGBFeature", "Safety", "Scroll Wheel", "SingleKey", "Strobe",
    "TestRepeatingBooleanElement", "TestRepeatingNumberElement", "Toggle", "URLElement", "Value Selector",
    "ViewHatButtons", "VirtualAxis", "VirtualButton", "VirtualHatswitch", "XOR",};
// clang-format on

std::vector<const ElementClass *> blockClasses()
{
    std::vector<const ElementClass *> classes;
    for (const Class *each : CorvaneResources::subclassesOfClass(&ActionElement::classObject))
        if (each->make && !QString(each->name).startsWith("TestSource"))
            classes.push_back(static_cast<const ElementClass *>(each));
    return classes;
}

QVariantMap newBlock(const ElementClass &blockClass)
{
    QVariantMap dictionary = ActionElement::defaultDictionary(blockClass);
    dictionary.insert("Class", blockClass.name);
    return dictionary;
}

const void *binaryOf(const Class &blockClass)
{
    Dl_info place{};
    dladdr(blockClass.name, &place);
    return place.dli_fbase;
}

TEST(EveryBlock, StandsInTheListOfStoredNames)
{
    for (const ElementClass *each : blockClasses())
        if (binaryOf(*each) == binaryOf(ActionElement::classObject)) { // others are made by tests
            EXPECT_TRUE(std::ranges::count(blockTypes, each->type)) << qPrintable(each->type);
        }
}

QVariant valueOf(const ActionElement &block, const QString &property)
{
    QVariantMap values;
    block.addPropertiesToDictionary(values);
    return values.value(property);
}

TEST(EveryBlock, SurvivesAnyEditAndIsReadAgain)
{
    const LogCapture refusals;
    const Programming programming({});
    for (const ElementClass *blockClass : blockClasses()) {
        const auto block = ActionElement::actionElementWithDictionary(newBlock(*blockClass));
        ASSERT_TRUE(block) << blockClass->name;
        programming.page().addChild(block, 0);
        forEachSetting(blockClass, [&](const Setting &setting) {
            if (setting.property.isEmpty() || setting.property == "Enabled")
                return true;
            for (const QVariant &value :
                 QVariantList{7, -1, 1e300, std::nan(""), noValue, "x", QVariantList{"x", -1}, 1}) {
                SCOPED_TRACE(qPrintable(
                    formatted("%s, %@ = %@", blockClass->name, setting.property, value.toString())));
                block->doChange(setting.property, value);
                block->imageBuilder();
                block->toolTip();
                block->evaluateAnew();
                const auto written = dataFromPropertyList(block->dictRepresentation());
                const auto again =
                    written
                        ? ActionElement::actionElementWithDictionary(propertyListFromData(*written)->toMap())
                        : nullptr;
                EXPECT_TRUE(again);
                if (again && !setting.key.isEmpty() && setting.field.reading()) {
                    EXPECT_TRUE(
                        areEqual(valueOf(*again, setting.property), valueOf(*block, setting.property)));
                }
            }
            return true;
        });
        programming.page().removeChild(block);
    }
}

QList<qint32> outputsOf(const ActionElement &block)
{
    QList<qint32> values;
    for (const auto &output : block.connections().outputs())
        values << output->value();
    return values;
}

TEST(EveryBlock, ShowsWhenItIsNewWhatItShowsAfterARestart)
{
    for (const ElementClass *blockClass : blockClasses()) {
        const Programming programming({});
        const auto block = ActionElement::actionElementWithDictionary(newBlock(*blockClass));
        programming.page().doAddChildren({block});
        const QList<qint32> values = outputsOf(*block);
        programming.page().resetChildValues();
        EXPECT_EQ(values, outputsOf(*block)) << blockClass->name;
    }
}

/// Fails for a block whose settings don't tell that they touch its `Result`, and where an edit acts.
TEST(EveryBlock, PutsOutAfterAnEditWhatItDoesAfterAStart)
{
    for (const ElementClass *blockClass : blockClasses()) {
        const auto sample = ActionElement::actionElementWithDictionary(newBlock(*blockClass));
        QStringList wires;
        for (const auto &input : sample->connections().inputs())
            wires << QString(input->type() == ConnectionType::Binary ? "key>block:%1" : "three>block:%1")
                         .arg(input->identifier() & 0x7F);
        if (sample->connections().outputCount() && sample->output().type() == ConnectionType::Binary)
            wires << "block>actor";
        const Programming programming({{"key", "TestSource"},
                                       {"three", "IntegerConstant", {{"OnValue", 3}, {"OffValue", 3}}},
                                       {"block", blockClass->type, newBlock(*blockClass)},
                                       {"actor", "TestActor"}},
                                      wires);
        programming.send("key", 1);
        programming.page().resetChildValues();
        ActionElement &block = programming.block("block");
        const QList<qint32> &acted = programming.block<TestActorElement>("actor").acted;
        const auto actedBefore = acted;
        // A MIDI source that is away keeps its value, too.
        static const QStringList keepers{"Toggle",
                                         "BooleanLatch",
                                         "BooleanGroup",
                                         "Accumulator",
                                         "Counter",
                                         "Delta",
                                         "IntegerDelta",
                                         "IntegerCalcDelta",
                                         "RandomNumber",
                                         "BooleanAppleScript",
                                         "IntegerAppleScript"};
        const bool remembers = as<TimingElement>(&block) || as<MIDISourceElement>(&block) ||
                               keepers.contains(QString(blockClass->type));
        forEachSetting(blockClass, [&](const Setting &setting) {
            for (const QVariant &value : QVariantList{0, 4, 2, QVariantMap{{"3", 9}}}) {
                const auto before = outputsOf(block);
                if (setting.property.isEmpty() || setting.property == "Enabled" ||
                    !block.doChange(setting.property, value))
                    continue;
                const auto after = outputsOf(block);
                programming.page().resetChildValues();
                EXPECT_TRUE(after == outputsOf(block) || (remembers && after == before))
                    << blockClass->name << ", " << qPrintable(setting.property) << " = " << value.toInt();
            }
            return true;
        });
        EXPECT_EQ(acted, actedBefore) << blockClass->name;
    }
}

TEST(EveryBlock, KeepsWhatANewerReleaseStored)
{
    const QVariantMap newer{{"Added Later", QVariantMap{{"a", 1}}}};
    const auto expectKept = [&](const CorvaneElement &element, const QVariantMap &plain) {
        QVariantMap expected = plain;
        expected.insert(newer);
        EXPECT_TRUE(areEqual(element.dictRepresentation(), expected)) << element.classOf().name;
    };
    for (const ElementClass *blockClass : blockClasses()) {
        QVariantMap stored = newBlock(*blockClass);
        stored.insert("Identifier", "512");
        const QVariantMap plain = ActionElement::actionElementWithDictionary(stored)->dictRepresentation();
        EXPECT_FALSE(plain.contains("Class")) << "the palette's";
        stored.insert(newer);
        expectKept(*ActionElement::actionElementWithDictionary(stored), plain);
    }
    const QVariantMap block{{"Type", "Toggle"}};
    for (const QVariantMap &item :
         {QVariantMap{{"Type", "Page"}, {"Elements", QVariantList{block}}, {"Connections", QVariantMap()}},
          {{"Type", "Group"}, {"Pages", QVariantList{QVariantMap{{"Type", "Page"}}}}},
          {{"Class", "VirtualMouse"}, {"Name", "V"}, {"SerialNumber", 768}}}) {
        const auto root = std::make_shared<RootGroup>();
        QVariantMap stored = item;
        stored.insert(newer);
        root->buildPages({stored});
        const auto element = root->children().at(0);
        if (const auto collection = as<ElementCollection>(element))
            collection->removeAllChildren();
        const QVariantMap written = element->dictRepresentation();
        EXPECT_EQ(written["Added Later"], newer["Added Later"]) << element->classOf().name;
        EXPECT_TRUE(written["Pages"].toList().isEmpty() && written["Elements"].toList().isEmpty());
    }
}

using Past = std::function<void(const Programming &)>;

/// What the block puts out before and after a press that reaches one of its inputs.
QList<qint32> outputsAroundPress(const QVariantMap &dictionary, const InputConnection &input,
                                 const Past &past)
{
    const QString source = input.type() == ConnectionType::Binary ? "key" : "number";
    const Programming programming(
        {{"key", "TestSource"},
         {"number", "IntegerConstant", {{"OnValue", 3}}},
         {"block", dictionary["Type"].toString(), dictionary}},
        {"key>number", source + ">block:" + QString::number(input.identifier() & 0x7F)});
    past(programming);
    srandom(1);
    QList<qint32> values;
    for (const qint32 pressed : {0, 1}) {
        if (pressed)
            programming.send("key", 1);
        values << outputsOf(programming.block("block"));
    }
    return values;
}

void expectNoTraceOf(const Past &past)
{
    for (const ElementClass *blockClass : blockClasses())
        for (const int initialValue : {0, 1}) { // a counter at its limit counts one way only
            QVariantMap dictionary = newBlock(*blockClass);
            dictionary.insert("InitialValue", initialValue);
            const auto block = ActionElement::actionElementWithDictionary(dictionary);
            for (const auto &input : block->connections().inputs())
                EXPECT_EQ(outputsAroundPress(dictionary, *input, past),
                          outputsAroundPress(dictionary, *input, [](const Programming &) {}))
                    << blockClass->name << " from " << initialValue << ", input "
                    << (input->identifier() & 0x7F);
        }
}

/// Fails for a block that flips, counts or draws without an event.
TEST(EveryBlock, KeepsNoTraceOfAPressWhileItsPageRested)
{
    expectNoTraceOf([](const Programming &programming) {
        programming.settle("key", 1);
        programming.settle("key", 0);
        testMachine().advance(5); // timers that this started end
    });
}

/// Fails for a block whose `determineInitialValue` doesn't forget what was counted.
TEST(EveryBlock, KeepsNoTraceOfAPressBeforeItsPageWasReset)
{
    expectNoTraceOf([](const Programming &programming) {
        programming.send("key", 1);
        programming.send("key", 0);
        programming.page().resetChildValues();
    });
}

TEST(EveryBlock, LogsAnEditOfAPropertyThatItDoesNotHave)
{
    const auto delay = ActionElement::actionElementWithDictionary({{"Type", "Delay"}});
    const LogCapture log;
    EXPECT_FALSE(delay->doChange("Duration", 2));
    EXPECT_THAT(log.messages(), testing::ElementsAre("DelayElement has no property \"Duration\""));
}

TEST(EveryBlock, LoadsRunsAndIsSavedTheSameToTheByte)
{
    setProgramRole(ProgramRole::Editor); // the only one that has the test device
    const auto classes = blockClasses();
    std::vector<TestDocument::Block> blocks;
    for (const char *type : blockTypes) {
        const auto found = std::ranges::find(classes, type, &ElementClass::type);
        ASSERT_NE(found, classes.end()) << type;
        blocks.push_back({type, type, ActionElement::defaultDictionary(**found)});
    }
    blocks.push_back({"on", "TestSource"});
    blocks.push_back({"number", "TestRepeatingNumberElement"});
    TestDocument names;
    QVariantList items{names.page(blocks)};
    for (const char *type : {"VirtualMouse", "VirtualJoystick", "VirtualPointer", "VirtualTest"})
        items << QVariantMap{{"Class", type}, {"Name", type}, {"SerialNumber", names.identifier(type)}};
    const auto root = RootGroup::defaultRootGroup();
    root->buildPages(items);
    ASSERT_EQ(root->allDescendantsOfKind<VirtualDevice>().size(), 4u);
    ASSERT_EQ(as<ElementPage>(root->children().front())->children().size(), blocks.size());

    // Each input is fed by a source of its kind, so that all blocks get to see values.
    ElementPage &page = *as<ElementPage>(root->children().front());
    ConnectionController::Changes wires;
    for (InputConnection *input : page.connectionController()->inputs())
        if (input->element().elementPlistType() != "Safety")
            wires.push_back(
                {input, &names.block(input->type() == ConnectionType::Binary ? "on" : "number").output()});
    page.connectionController()->doChangeWires(wires);
    const QByteArray saved = dataFromPropertyList(root->arrayRepresentation()).value();

    root->tearDown();
    root->buildPages(propertyListFromData(saved)->toList());
    root->enable();
    names.send("on", 1);
    testMachine().advance(5);
    EXPECT_EQ(names.output("AbsoluteValue"), 21);
    EXPECT_EQ(names.output("Delay"), 1);
    names.send("on", 0);
    testMachine().advance(5);
    EXPECT_EQ(dataFromPropertyList(root->arrayRepresentation()).value(), saved);
    root->removeAllChildren();
}

} // namespace

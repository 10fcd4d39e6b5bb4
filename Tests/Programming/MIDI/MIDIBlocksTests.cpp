#include "Support/Programming.h"

#include "Support/TestMachine.h"

#include "Basics/CorvanePrefs.h"
#include "Platform/Log.h"
#include "Programming/MIDI/MIDIController.h"
#include "Programming/MIDI/MIDIOutputElement.h"
#include "Programming/MIDI/MIDISourceElement.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

std::shared_ptr<ActionElement> made(const QString &type, QVariantMap settings = {})
{
    settings.insert("Type", type);
    return ActionElement::actionElementWithDictionary(settings);
}

TEST(MIDIBlocks, EveryTypeShowsItselfAndSavesWhatItRead)
{
    const QVariantMap endpoint{{"Name", "Piano"}, {"Maker's own", 7}};
    const QVariantMap output{{"OutputAttributes", endpoint}, {"OutputName", "Piano"}, {"Channel", 3}};
    const QVariantMap input{{"MIDISourceAttributes", endpoint}, {"Channel", 3}, {"DetachedValue", 1}};
    const struct {
        QString type;
        const char *text;
        const char *points; ///< the types of the inputs and of the outputs
        QVariantMap settings = {};
    } cases[] = {
        {"MIDIPitchWheelOutput", "Ch3  Pitch Wheel", "1>1"},
        {"MIDIChannelPressureOutput", "Ch3  Channel Pressure", "1>1"},
        {"MIDIProgramChangeOutput", "Ch3  Program 127", "0>0", {{"ProgramNumber", 127}}},
        {"MIDIVariableProgramChangeOutput", "Ch3  Program Change", "1>1"},
        {"MIDIAfterTouchOutput", "Ch3  Note C4  ( 40/2 )", "0>0", {{"OffPressure", 2}}},
        {"MIDIVariableAfterTouchOutput", "Ch3  After Touch", "11>", {{"OffPressure", 2}}},
        {"MIDIControlOutput",
         "Ch3  Controller 3",
         "0>0",
         {{"ControlNumber", 3}, {"CombineCoarseAndFine", true}}},
        {"MIDIVariableControlOutput", "Ch3  Controller 0", "1>1", {{"OffOutputValue", -1000}}},
        {"MIDINoteOutput", "Ch3  Note A4  ( 64 )", "0>0", {{"NoteNumber", 69}, {"MaxDuration", 0.0}}},
        {"MIDIVariableNoteOutput", "Ch3  Variable Note", "110>0", {{"OffAction", 2}}},
        {"MIDIPitchWheel", "PianoCh3 Pitch Wheel", ">1"},
        {"MIDIChannelPressure", "PianoCh3 Channel Pressure", ">1"},
        {"MIDIProgramChange", "PianoCh3 Program Change", ">1"},
        {"MIDIControl",
         "PianoCh3 Controller 7",
         ">1",
         {{"ControlNumber", 7}, {"CombineCoarseAndFine", false}}},
        {"MIDINoteVelocity", "PianoCh3 C4 Velocity", ">1"},
        {"MIDIAfterTouch", "PianoCh3 C4 After Touch", ">1"},
        {"MIDINote", "PianoCh3 C4", ">0", {{"Threshold", 9}}},
        {"MIDINoteGroup",
         "PianoCh3 Note Group",
         ">0",
         {{"OnNotes", QVariantList{60, 64, 60}}, {"LogicType", 1}}},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(qPrintable(each.type));
        QVariantMap read = each.type.endsWith("Output") ? output : input;
        read.insert(each.settings);
        const Programming programming{{{"block", each.type, read}}};
        const ActionElement &block = programming.block("block");

        QString points;
        for (const auto &point : block.connections().inputs())
            points += QString::number(int(point->type()));
        points += '>';
        for (const auto &point : block.connections().outputs())
            points += QString::number(int(point->type()));
        const ElementImageBuilder face = block.imageBuilder();
        EXPECT_EQ(face.backgroundPrimaryValue + face.backgroundSecondaryValue + points,
                  QString(each.text) + each.points);
        EXPECT_TRUE(block.settingsToolTip().contains("MIDI Channel: "));
        EXPECT_TRUE(each.type.endsWith("Output") || block.output().value() == 1);

        QVariantMap expected = block.dictRepresentation();
        expected.insert(read);
        EXPECT_TRUE(areEqual(block.dictRepresentation(), expected) &&
                    areEqual(made(each.type, expected)->dictRepresentation(), expected));
    }
}

TEST(MIDIBlocks, RefuseWhatNoMessageCanHold)
{
    const LogCapture log;
    for (const auto &[type, key, value] : std::vector<std::tuple<const char *, const char *, QVariant>>{
             {"MIDINoteOutput", "Channel", 17},
             {"MIDINoteOutput", "MaxDuration", -1},
             {"MIDINoteOutput", "OffAction", 3},
             {"MIDINoteOutput", "OutputName", 1},
             {"MIDIControlOutput", "ControlNumber", 128},
             {"MIDINote", "Channel", -1},
             {"MIDINote", "Threshold", 0},
             {"MIDINote", "SourceName", 1},
             {"MIDINoteGroup", "LogicType", 2}})
        EXPECT_FALSE(made(type, {{key, value}})) << type << key;
}

TEST(MIDIBlocks, ReadOlderDocumentsAndWriteOnlyWhatApplies)
{
    const QVariantMap piano{{"Name", "Piano"}};
    const struct {
        const char *type;
        QVariantMap read;
        const char *key;
        QVariant written;
    } cases[] = {
        {"MIDINoteOutput", {{"OutputName", "Piano"}}, "OutputAttributes", piano},
        {"MIDINoteOutput",
         {{"OutputAttributes", QVariantMap()}, {"OutputName", "Piano"}},
         "OutputAttributes",
         piano},
        {"MIDINoteOutput", {{"OutputAttributes", piano}, {"OutputName", 1}}, "OutputName", "Piano"},
        {"MIDINoteOutput", {}, "MaxDuration", {}},
        {"MIDIControl", {{"ControlNumber", 3}, {"CombineCoarseAndFine", true}}, "CombineCoarseAndFine", {}},
        {"MIDINote", {{"SourceName", "a"}, {"SourceManufacturer", "b"}}, "MIDISourceAttributes", {}},
        {"MIDINote",
         {{"SourceName", "a"}, {"SourceManufacturer", "b"}, {"SourceModel", "c"}},
         "MIDISourceAttributes",
         QVariantMap{{"Name", "a"}, {"Manufacturer", "b"}, {"Model", "c"}, {"Index", 0}}},
        {"MIDINoteGroup", {{"OnNotes", QVariantList{60, 200, "x", 64}}}, "OnNotes", QVariantList{60, 64}}};
    for (const auto &each : cases)
        EXPECT_TRUE(areEqual(made(each.type, each.read)->dictRepresentation().value(each.key), each.written))
            << &each - cases;
}

TEST(MIDIBlocks, ANoteWhoseTimeIsOverTakesNoFurtherOnUntilItsInputFell)
{
    Programming programming{{{"key", "TestSource"}, {"note", "MIDINoteOutput", {{"MaxDuration", 0.5}}}},
                            {"key>note"}};
    const auto takesOn = [&] {
        programming.block("key").output().changeValueTo(1, false);
        return programming.block("note").updateOutputValue(true);
    };
    programming.send("key", 1);
    for (int repeats = 0; repeats < 2; ++repeats) {
        testMachine().advance(0.4);
        EXPECT_TRUE(takesOn());
    }
    testMachine().advance(0.6);
    EXPECT_FALSE(takesOn());
    EXPECT_EQ(programming.output("note"), 1);
    programming.send("key", 0);
    EXPECT_EQ(programming.output("note"), 0);
    programming.send("key", 1);
    EXPECT_EQ(programming.output("note"), 1);
}

TEST(MIDIBlocks, SendOnlyToAnOutputThatWasSetAndFollowItsName)
{
    CorvanePrefs::sharedPrefs().midiConfiguration = MIDIConfiguration::withArray({"Synth"});
    MIDIController::start();
    const auto synth = VXMIDIManager::sharedManager().localOutputs().at(0);
    std::vector<VXMIDIEvent> sent;
    synth->receiver = [&](const VXMIDIEvent &event) { sent.push_back(event); };

    Programming programming{
        {{"knob", "MIDIPitchWheelOutput"},
         {"touch", "MIDIVariableAfterTouchOutput", {{"OutputName", "Old"}, {"Channel", 0}}},
         {"volume",
          "MIDIControlOutput",
          {{"OutputName", "Old"}, {"ControlNumber", 39}, {"CombineCoarseAndFine", true}}}},
        {"knob>touch:1"}};
    const auto turn = [&](qint32 value) {
        programming.block("knob").output().changeValueTo(value, false);
        programming.block("touch").updateOutputValue(true);
    };
    turn(1);
    for (const char *name : {"touch", "volume"})
        programming.block(name).setProperty(dictionaryRepresentation(synth->attributes), "OutputAttributes");
    for (const qint32 value : {200, noValue, -5})
        turn(value);
    programming.block<MIDIControlOutputElement>("volume").sendEventsWithValue(1000);
    EXPECT_TRUE((sent == std::vector<VXMIDIEvent>{{VXMIDIEvent::AfterTouch, 1, 60, 127},
                                                  {VXMIDIEvent::AfterTouch, 1, 60, 0},
                                                  {VXMIDIEvent::ControlChange, 1, 7, 7},
                                                  {VXMIDIEvent::ControlChange, 1, 39, 104}}));

    MIDIConfiguration edited = MIDIController::currentConfiguration();
    edited.outputDescriptors[0].attributes.name = "Organ";
    edited.outputDescriptors[0].enabled = false;
    MIDIController::applyConfiguration(edited);
    EXPECT_EQ(programming.block("touch").dictRepresentation().value("OutputName"), "Organ");
    EXPECT_TRUE(VXMIDIManager::sharedManager().localOutputs().empty());
}

TEST(MIDIBlocks, DecodeMessages)
{
    using enum VXMIDIEvent::Type;
    const QVariantMap chord{{"OnNotes", QVariantList{60, 64}}, {"OffNotes", QVariantList{67}}};
    const struct {
        const char *type;
        QVariantMap settings;
        std::vector<VXMIDIEvent> events;
        qint32 value;
    } cases[] = {{"MIDIControl",
                  {{"ControlNumber", 7}},
                  {{ControlChange, 1, 7, 0x40}, {ControlChange, 1, 39, 5}, {ControlChange, 1, 8, 1}},
                  0x2005},
                 {"MIDINote", {{"Threshold", 9}}, {{NoteOn, 1, 60, 9}, {NoteOff, 1, 61, 0}}, 1},
                 {"MIDINote", {{"Threshold", 9}}, {{NoteOn, 1, 60, 8}}, 0},
                 {"MIDINoteGroup", chord, {{NoteOn, 1, 60, 9}, {NoteOn, 1, 64, 9}}, 1},
                 {"MIDINoteGroup", chord, {{NoteOn, 1, 60, 9}, {NoteOn, 1, 64, 9}, {NoteOn, 1, 67, 9}}, 0},
                 {"MIDINoteGroup", {}, {{NoteOn, 1, 60, 9}}, 0}};
    for (const auto &each : cases) {
        const auto block = as<MIDISourceElement>(made(each.type, each.settings));
        for (const VXMIDIEvent &event : each.events)
            block->handleMIDIEvent(event);
        EXPECT_EQ(block->eventValue(), each.value) << &each - cases;
    }
}

} // namespace

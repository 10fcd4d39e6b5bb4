#include "Support/Programming.h"

#include "Support/TestMachine.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/CorvaneUndoManager.h"
#include "Basics/ProgramRole.h"
#include "Output/Driver/MasterDriverInterface.h"
#include "Platform/Log.h"
#include "Programming/Output/CursorElement.h"
#include "Programming/Output/SingleKeyElement.h"
#include "Programming/Output/SingleKeyEvent.h"
#include "Programming/Wiring/ConnectionController.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;

/// Only there when the program is built with the address sanitizer.
extern "C" __attribute__((weak)) int
__sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void *, size_t),
                                          void (*)(const volatile void *));

namespace
{

enum Key : quint16 {
    A = 0x04,
    E = 0x08,
    S = 0x16,
    Shift = 0xE1,
    Alt = 0xE2,
    RightControl = 0xE4,
    Command = 0xE3,
    NoKey = 0xFFFF
};
constexpr quint16 leftArrow = 0x50, volumeUp = 0xE9;

uint down(quint16 usage, quint16 page = 7, quint32 keyboard = CorvanePrefs::ANSI)
{
    return SingleKeyEvent::numberFromUsage(usage, page, true, keyboard);
}
uint up(quint16 usage, quint16 page = 7, quint32 keyboard = CorvanePrefs::ANSI)
{
    return SingleKeyEvent::numberFromUsage(usage, page, false, keyboard);
}

QVariantList strokes(const QList<quint16> &usages)
{
    QVariantList keys;
    for (const quint16 usage : usages)
        keys << down(usage) << up(usage);
    return keys;
}

/// Blocks behind a source named "in", on a machine whose desktop gets what they do.
struct OutputBlocksTest : testing::Test {
    void SetUp() override
    {
        setProgramRole(ProgramRole::Helper);
        MasterDriverInterface::sharedInterface();
        testMachine().settle();
        MasterDriverInterface::sharedInterface().startVirtualNubs();
    }

    /// What reaches the desktop within some time, each event after the milliseconds that it took, if any.
    static std::string events(double seconds = 0)
    {
        const double start = double(testMachine().clock().uptime()) / 1e9;
        testMachine().advance(seconds);
        QStringList events = testMachine().desktop().takeEvents();
        for (QString &event : events) {
            const qsizetype blank = event.indexOf(' ');
            const int milliseconds = qRound((event.first(blank).toDouble() - start) * 1000);
            event =
                (milliseconds ? QString::number(milliseconds) + " " : QString()) + event.sliced(blank + 1);
        }
        return events.join(", ").toStdString();
    }
    static std::string eventsAfter(Programming &programming, qint32 value, double seconds = 0)
    {
        programming.send("in", value);
        return events(seconds);
    }
    static Programming oneBlock(const char *type, const QVariantMap &settings)
    {
        return Programming({{"in", "TestSource"}, {"out", type, settings}}, {"in>out"});
    }
};

const QVariantMap keyA{{"True Keys", QVariantList{down(A)}}, {"False Keys", QVariantList{up(A)}}};
const QVariantMap keyS{{"True Keys", QVariantList{down(S)}}, {"False Keys", QVariantList{up(S)}}};

TEST_F(OutputBlocksTest, LetGoWhenTheirWiresChange)
{
    using Edit = void (*)(Programming &);
    static const auto cutBefore = [](Programming &programming, const char *name) {
        programming.page().connectionController()->doChangeWires(
            {{&programming.block(name).input(), nullptr}});
    };
    const Edit edits[] = {
        [](Programming &programming) { cutBefore(programming, "out"); },
        [](Programming &programming) { cutBefore(programming, "or"); },
        [](Programming &programming) {
            programming.page().doRemoveChildren({shared(&programming.block("or"))});
        },
        [](Programming &programming) { programming.page().removeChild(shared(&programming.block("in"))); },
    };
    for (const Edit &edit : edits) {
        SCOPED_TRACE(&edit - edits);
        Programming programming({{"in", "TestSource"}, {"or", "OR"}, {"out", "SingleKey", keyA}},
                                {"in>or", "or>out"});
        EXPECT_EQ(eventsAfter(programming, 1), "key 0x00 down");
        edit(programming);
        EXPECT_EQ(events(), "key 0x00 up");
    }

    Programming programming({{"in", "TestSource"}, {"out", "SingleKey", keyA}, {"next", "SingleKey", keyS}},
                            {"in>out"});
    EXPECT_EQ(eventsAfter(programming, 1), "key 0x00 down");
    programming.page().connectionController()->doChangeWires(
        {{&programming.block("next").input(), &programming.block("out").output()}});
    EXPECT_EQ(events(), "") << "a new wire is no key press";
    EXPECT_THAT(eventsAfter(programming, 0), testing::StartsWith("key 0x00 up"));
}

TEST_F(OutputBlocksTest, UndoGivesAFollowerItsOldPlace)
{
    setProgramRole(ProgramRole::Editor);
    Programming programming({{"out", "SingleKey"}, {"first", "SingleKey"}, {"second", "SingleKey"}},
                            {"out>first", "out>second"});
    const auto chain = [&] {
        return programming.block("out").dictRepresentation().value("TriggerElements").toStringList();
    };
    const QStringList before = chain();
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    programming.page().doRemoveChildren({shared(&programming.block("first"))});
    undoManager->undo();
    EXPECT_EQ(chain(), before);

    ConnectionController &wires = *programming.page().connectionController();
    wires.doChangeWires({{&programming.block("first").input(), nullptr}});
    wires.doChangeWires({{&programming.block("first").input(), &programming.block("out").output()}});
    EXPECT_EQ(chain(), QStringList({before[1], before[0]})) << "wired anew, it comes last";
    undoManager->undo();
    EXPECT_EQ(chain(), before);
}

TEST_F(OutputBlocksTest, ActWhenTheyTurnOnAndOff)
{
    testMachine().desktop().windows = {{"Mail", {100, 200, 300, 400}}, {"List", {10, 20, 30, 40}}};
    testMachine().desktop().focusedTitle = "Mail";
    const QVariantList pressA{down(A)}, releaseA{up(A)};
    const struct {
        const char *type;
        QVariantMap settings; ///< are written back as they were read
        const char *on;
        const char *off;
    } cases[] = {
        {"Keyboard Keys",
         {{"True Keys", QVariantList{down(Shift), down(A), up(A), up(Shift)}},
          {"False Keys", QVariantList{down(volumeUp, 12), "no key", down(NoKey), up(volumeUp, 12)}}},
         "key 0x38 down 0x20002, key 0x00 down 0x20002, 35 key 0x00 up 0x20002, 35 key 0x38 up",
         "consumer key 0xE9 down, consumer key 0xE9 up"},
        {"Keyboard String",
         {{"True Text", "aB"}, {"False Text", "b"}},
         "key 0x00 down, key 0x00 up, key 0x38 down 0x20002, key 0x0B down 0x20002, key 0x0B up 0x20002, key "
         "0x38 up",
         "key 0x0B down, key 0x0B up"},
        {"SingleKey", {{"True Keys", pressA}, {"False Keys", releaseA}}, "key 0x00 down", "key 0x00 up"},
        {"SingleKey",
         {{"OneShot", true}, {"True Keys", pressA}, {"False Keys", releaseA}},
         "key 0x00 down, 35 key 0x00 up",
         ""},
        {"Mouse Button", {}, "button 0 down", "button 0 up"},
        {"Mouse Button",
         {{"Button", 3}, {"Action", 5}, {"OffAction", 3}},
         "",
         "button 3 down, 35 button 3 up, 70 button 3 down, 105 button 3 up"},
        {"Cursor",
         {{"XMagnitude", 10}, {"YMagnitude", 5}, {"YDirection", -1}, {"OffAction", 1}},
         "moved by 10,-5",
         "moved by -10,5"},
        {"Cursor",
         {{"Action", 3}, {"X Location", 50}, {"Y Location", 25}, {"MaximumX", 100}, {"MaximumY", 100}},
         "moved to 960,270",
         ""},
        {"Cursor",
         {{"Action", 11}, {"X Location", -10.5}, {"Y Location", 7}, {"Corner", 2}},
         "moved to 389,607",
         ""},
        {"Cursor", {{"Action", 11}, {"UseWindowName", true}, {"WindowName", "List"}}, "moved to 10,20", ""},
        {"Cursor", {{"Action", 11}, {"UseWindowName", true}}, "", ""},
        {"Scroll Wheel", {}, "scroll 1 0 0", ""},
        {"Scroll Wheel",
         {{"Wheel Index", 1}, {"Wheel Direction", 1}, {"Movement", 1000000}},
         "scroll 0 -32768 0",
         ""},
    };
    for (const auto &each : cases) {
        for (const auto &[property, value] : each.settings.asKeyValueRange()) {
            QVariantMap others = each.settings;
            others.remove(property);
            Programming edited = oneBlock(each.type, others);
            edited.block("out").doChange(property, value);
            EXPECT_EQ(eventsAfter(edited, 1, 1), each.on) << qPrintable(property);
            EXPECT_EQ(eventsAfter(edited, 0, 1), each.off) << qPrintable(property);
        }
        Programming programming = oneBlock(each.type, each.settings);
        EXPECT_EQ(eventsAfter(programming, 1, 1), each.on) << each.type;
        EXPECT_EQ(eventsAfter(programming, 0, 1), each.off) << each.type;
        const QVariantMap written = programming.block("out").dictRepresentation();
        for (auto setting = each.settings.begin(); setting != each.settings.end(); ++setting)
            EXPECT_TRUE(areEqual(written.value(setting.key()), *setting)) << qPrintable(setting.key());
    }
}

TEST_F(OutputBlocksTest, TheCursorsPlaceIsAFiniteNumber)
{
    Programming programming = oneBlock("Cursor", {{"Action", 3}, {"X Location", 5}, {"Y Location", 5}});
    ActionElement &cursor = programming.block("out");
    const LogCapture log;
    for (const char *key : {"X Location", "Y Location"})
        for (const QVariant &odd : {QVariant(qQNaN()), QVariant(-qInf())}) {
            EXPECT_FALSE(ActionElement::actionElementWithDictionary({{"Type", "Cursor"}, {key, odd}}));
            EXPECT_FALSE(cursor.doChange(key, odd));
            EXPECT_FALSE(cursor.setProperties({{key, odd}}));
        }
    EXPECT_EQ(eventsAfter(programming, 1), "moved to 5,5");
}

TEST_F(OutputBlocksTest, ChainsLeaveInTheirOrder)
{
    Programming programming({{"in", "TestSource"},
                             {"key", "SingleKey", {{"True Keys", QVariantList{down(Command)}}}},
                             {"nothing", "Keyboard String"},
                             {"click", "Mouse Button", {{"Action", 2}}},
                             {"text", "Keyboard String", {{"True Text", "a"}}}},
                            {"in>key", "key>nothing", "nothing>click", "click>text"});
    EXPECT_EQ(eventsAfter(programming, 1, 1),
              "key 0x37 down 0x100008, button 0 down, 35 button 0 up, 85 key 0x00 down 0x100008, "
              "85 key 0x00 up 0x100008");
}

// Text

TEST_F(OutputBlocksTest, TextFollowsTheKeyboardLayout)
{
    LogCapture log;
    Programming programming = oneBlock("Keyboard String", {{"True Text", "é日a"}});
    EXPECT_EQ(eventsAfter(programming, 1), "key 0x00 down, key 0x00 up");

    testMachine().keyboardLayouts().choose(SimulatedKeyboardLayouts::usWithDeadKeys());
    programming.send("in", 0);
    EXPECT_EQ(eventsAfter(programming, 1, 1),
              "key 0x3A down 0x80020, 100 key 0x0E down 0x80020, 200 key 0x0E up 0x80020, 200 key 0x3A up, "
              "300 key 0x0E down, 300 key 0x0E up, 500 key 0x00 down, 500 key 0x00 up");

    testMachine().keyboardLayouts().choose(nullptr);
    programming.send("in", 0);
    EXPECT_EQ(eventsAfter(programming, 1), "");

    // The log tells that characters are missing, and not which. And it tells that once, whatever is typed on.
    testMachine().keyboardLayouts().choose(SimulatedKeyboardLayouts::us());
    for (int i = 0; i < 10; ++i)
        programming.block("out").doChange("True Text", "é日" + QString(i, 'a'));
    EXPECT_THAT(
        log.messages(),
        ElementsAre("A text has characters that can't be typed with the keyboard layout U.S.",
                    "A text has characters that can't be typed with the keyboard layout U.S. with dead keys",
                    "A text has characters that can't be typed with the keyboard layout U.S."));
}

TEST_F(OutputBlocksTest, AHeldKeyStaysDownWhenTheKeyboardLayoutChanges)
{
    Programming programming = oneBlock("SingleKey", keyA);
    EXPECT_EQ(eventsAfter(programming, 1), "key 0x00 down");
    testMachine().keyboardLayouts().choose(SimulatedKeyboardLayouts::usWithDeadKeys());
    EXPECT_EQ(events(1), "");
    EXPECT_EQ(eventsAfter(programming, 0), "key 0x00 up");
}

TEST_F(OutputBlocksTest, LongTextsArriveWhole)
{
    Programming programming = oneBlock("Keyboard String", {{"True Text", QString("Ab").repeated(500)}});
    const std::string twoCharacters =
        "key 0x38 down 0x20002, key 0x00 down 0x20002, key 0x00 up 0x20002, key 0x38 up, "
        "key 0x0B down, key 0x0B up";
    std::string expected = twoCharacters;
    for (int i = 1; i < 500; ++i)
        expected += ", " + twoCharacters;
    EXPECT_EQ(eventsAfter(programming, 1), expected);
}

TEST_F(OutputBlocksTest, TypeAsFastAsTheyMay)
{
    const QVariantList twice{down(A), up(A), down(A), up(A)};
    const struct {
        QVariant limit, speed;
        int secondKey; ///< milliseconds until it is pressed
    } cases[] = {{true, 10, 100}, {true, 1000, 33}, {true, 0, 0}, {true, -1, 0}, {false, 10, 0}};
    for (const auto &each : cases) {
        for (const QVariantMap &typed :
             {QVariantMap{{"True Text", "aa"}}, QVariantMap{{"True Keys", twice}}}) {
            Programming programming =
                oneBlock(typed.contains("True Text") ? "Keyboard String" : "Keyboard Keys", typed);
            ActionElement &block = programming.block("out");
            block.doChange("Limit Key Speed", each.limit);
            block.doChange("Keys Per Second", each.speed);
            const QStringList typing = QString::fromStdString(eventsAfter(programming, 1, 1)).split(", ");
            ASSERT_EQ(typing.size(), 4);
            const int secondKey = typing[2].startsWith("key") ? 0 : typing[2].section(' ', 0, 0).toInt();
            EXPECT_NEAR(secondKey, each.secondKey, 1) << qPrintable(typing.join(", "));
        }
    }
}

TEST_F(OutputBlocksTest, TypingLeavesTheProgramsOfTheDesktopTheirTime)
{
    const struct {
        double secondsForLetter;
        QVariantMap settings;
        const char *events;
    } cases[] = {
        {0.008,
         {{"True Text", "aa"}},
         "key 0x00 down, key 0x00 up, 8 key 0x00 down, 8 key 0x00 up, 66 scroll 1 0 0"},
        {0.008,
         {{"True Text", "aa"}, {"Limit Key Speed", true}, {"Keys Per Second", 10}},
         "key 0x00 down, key 0x00 up, 100 key 0x00 down, 100 key 0x00 up, 250 scroll 1 0 0"},
        {0.008, {{"True Text", "a"}}, "key 0x00 down, key 0x00 up, 50 scroll 1 0 0"},
        {0,
         {{"True Text", "\na\ta"}},
         "key 0x24 down, key 0x24 up, 50 key 0x00 down, 50 key 0x00 up, 100 key 0x30 down, 100 key 0x30 up, "
         "150 key 0x00 down, 150 key 0x00 up, 200 scroll 1 0 0"},
        {0.008,
         {{"True Keys", strokes({A, A})}},
         "key 0x00 down, key 0x00 up, 8 key 0x00 down, 43 key 0x00 up, 93 scroll 1 0 0"},
        {0,
         {{"True Keys", strokes({A, leftArrow, leftArrow, A, A})}},
         "key 0x00 down, key 0x00 up, 50 key 0x7B down, 50 key 0x7B up, 100 key 0x7B down, 100 key 0x7B up, "
         "150 key 0x00 down, 150 key 0x00 up, 150 key 0x00 down, 185 key 0x00 up, 235 scroll 1 0 0"},
        {0,
         {{"True Keys", strokes({leftArrow, leftArrow})}, {"Limit Key Speed", true}, {"Keys Per Second", 10}},
         "key 0x7B down, 50 key 0x7B up, 100 key 0x7B down, 150 key 0x7B up, 250 scroll 1 0 0"},
        {0,
         {{"True Keys", strokes({leftArrow}) +
                            QVariantList{down(RightControl), down(A), up(A), up(RightControl)} +
                            strokes({A})}},
         "key 0x7B down, key 0x7B up, key 0x3E down 0x42000, 50 key 0x00 down 0x42000, "
         "50 key 0x00 up 0x42000, 50 key 0x3E up, 100 key 0x00 down, 135 key 0x00 up, 185 scroll 1 0 0"},
        // With Option the E begins an accent, and what follows a shortcut with Alt may choose from a menu.
        {0,
         {{"True Keys",
           strokes({A, E, A, A}) + QVariantList{down(Alt), down(A), up(A), up(Alt)} + strokes({A, A, A})}},
         "key 0x00 down, key 0x00 up, 50 key 0x0E down, 50 key 0x0E up, 100 key 0x00 down, 100 key 0x00 up, "
         "100 key 0x00 down, 100 key 0x00 up, 100 key 0x3A down 0x80020, 150 key 0x00 down 0x80020, "
         "150 key 0x00 up 0x80020, 150 key 0x3A up, 200 key 0x00 down, 200 key 0x00 up, 250 key 0x00 down, "
         "250 key 0x00 up, 250 key 0x00 down, 285 key 0x00 up, 335 scroll 1 0 0"},
    };
    testMachine().keyboardLayouts().choose(SimulatedKeyboardLayouts::usWithDeadKeys());
    for (const auto &each : cases) {
        testMachine().desktop().secondsForLetter = each.secondsForLetter;
        Programming programming(
            {{"in", "TestSource"},
             {"types", each.settings.contains("True Keys") ? "Keyboard Keys" : "Keyboard String",
              each.settings},
             {"scroll", "Scroll Wheel"}},
            {"in>types", "types>scroll"});
        EXPECT_EQ(eventsAfter(programming, 1, 1), each.events);
    }
}

TEST_F(OutputBlocksTest, GamesSeeWhatIsOnlyTapped)
{
    const QVariantList tapA{down(A), up(A)}, tapControl{down(RightControl), up(RightControl)};
    const QVariantList shortcut = QVariantList{down(RightControl)} + tapA + QVariantList{up(RightControl)};
    const struct {
        QVariantMap settings;
        const char *events;
    } cases[] = {
        {{{"True Keys", tapA}}, "key 0x00 down, 35 key 0x00 up"},
        {{{"True Keys", tapA + tapA}}, "key 0x00 down, key 0x00 up, key 0x00 down, 35 key 0x00 up"},
        {{{"True Keys", tapA}, {"Limit Key Speed", true}, {"Keys Per Second", 20}},
         "key 0x00 down, 35 key 0x00 up"},
        {{{"True Keys", tapA}, {"Limit Key Speed", true}, {"Keys Per Second", 10}},
         "key 0x00 down, 50 key 0x00 up"},
        {{{"True Keys", tapControl}}, "key 0x3E down 0x42000, 35 key 0x3E up"},
        {{{"True Keys", shortcut}},
         "key 0x3E down 0x42000, key 0x00 down 0x42000, key 0x00 up 0x42000, key 0x3E up"},
        {{{"True Keys", tapA + tapControl + tapA}},
         "key 0x00 down, key 0x00 up, 50 key 0x3E down 0x42000, 50 key 0x3E up, 100 key 0x00 down, "
         "135 key 0x00 up"},
        {{{"True Keys", QVariantList{down(RightControl), down(Shift), up(RightControl), up(Shift)} + tapA}},
         "key 0x3E down 0x42000, key 0x38 down 0x62002, key 0x3E up 0x20002, key 0x38 up, 50 key 0x00 down, "
         "85 key 0x00 up"},
        {{{"True Keys", QVariantList{down(A)}}}, "key 0x00 down"},
    };
    for (const auto &each : cases) {
        Programming programming = oneBlock("Keyboard Keys", each.settings);
        EXPECT_EQ(eventsAfter(programming, 1, 1), each.events);
        programming.page().doDisable(); // some leave a key down
        events();
    }

    // Also one that ends its page, as keys for modes do.
    Programming mode = oneBlock("Keyboard Keys", {{"True Keys", tapA}});
    mode.send("in", 1);
    mode.page().doDisable();
    EXPECT_EQ(events(1), "key 0x00 down, 35 key 0x00 up");

    // But a wheel that is turned fast must stop with its user.
    Programming programming = oneBlock("Keyboard Keys", {{"True Keys", tapA}});
    const double start = double(testMachine().clock().uptime()) / 1e9;
    for (int step = 0; step < 50; ++step) {
        programming.send("in", 1);
        testMachine().advance(0.02);
        programming.send("in", 0);
    }
    testMachine().advance(1);
    const QStringList events = testMachine().desktop().takeEvents();
    EXPECT_EQ(events.size(), 100);
    EXPECT_LT(events.last().section(' ', 0, 0).toDouble() - start, 1.1);
}

TEST_F(OutputBlocksTest, ThoseThatRepeatTogetherKeepTheirPace)
{
    const QVariantMap click{{"Type", "Mouse Button"}, {"Action", 2}, {"OffAction", 5}};
    const QVariantMap shot{{"Type", "Keyboard Keys"}, {"True Keys", strokes({A})}};
    const QVariantMap arrows{{"Type", "Keyboard Keys"}, {"True Keys", strokes(QList<quint16>(5, leftArrow))}};
    const QVariantMap text{{"Type", "Keyboard String"}, {"True Text", "aa"}};
    const struct {
        int perSecond;
        std::vector<QVariantMap> blocks;
        const char *press;
        int least; ///< of these in five seconds
    } cases[] = {
        {4, {arrows, click}, "button 0 down", 16}, {20, {text, click}, "button 0 down", 95},
        {30, {click}, "button 0 down", 140},       {30, {shot, shot, shot, shot}, "key 0x00 down", 590},
        {10, {shot, click}, "key 0x00 down", 47},
    };
    testMachine().desktop().secondsForLetter = 0.008;
    for (const auto &each : cases) {
        std::vector<Programming::Block> blocks{{"in", "TestSource"}};
        QStringList wires;
        for (const QVariantMap &block : each.blocks) {
            const QString name = QString::number(blocks.size());
            blocks.push_back({"again" + name, "Auto-Repeater", {{"RepeaterValue", each.perSecond}}});
            blocks.push_back({name, block["Type"].toString(), block});
            wires << "in>again" + name << "again" + name + ">" + name;
        }
        Programming programming(blocks, wires);
        programming.send("in", 1);
        testMachine().advance(5);
        EXPECT_GE(testMachine().desktop().takeEvents().filter(each.press).size(), each.least);
        programming.send("in", 0);
        testMachine().advance(0.3);
        testMachine().desktop().takeEvents();
        EXPECT_EQ(events(1), "") << "though the key is up";
    }
}

// Single keys

TEST_F(OutputBlocksTest, SingleKeysAreMadeOfAKeyAndModifiers)
{
    const quint32 jis = CorvanePrefs::JIS;
    Programming programming =
        oneBlock("SingleKey", {{"True Keys", QVariantList{down(RightControl, 7, jis), down(A, 7, jis)}}});
    auto &block = programming.block<SingleKeyElement>("out");
    const auto properties = [&] {
        QVariantMap all;
        block.addPropertiesToDictionary(all);
        return all;
    };
    EXPECT_EQ(properties().value("ControlModifier"), true);
    EXPECT_EQ(properties().value("ShiftModifier"), false);
    EXPECT_EQ(properties().value("TrueEventNumber"), down(A, 7, jis));

    const auto undo = CorvaneUndoManager::currentUndoManager();
    setProgramRole(ProgramRole::Editor);
    undo->endTurn();
    EXPECT_FALSE(block.doChange("ControlModifier", true));
    EXPECT_TRUE(block.doChange("ShiftModifier", true));
    undo->endTurn();
    const quint16 leftControl = 0xE0;
    EXPECT_EQ(properties().value("True Keys"),
              (QVariantList{down(Shift, 7, jis), down(leftControl, 7, jis), down(A, 7, jis)}));
    EXPECT_EQ(properties().value("False Keys"),
              (QVariantList{up(A, 7, jis), up(leftControl, 7, jis), up(Shift, 7, jis)}));
    undo->undo();
    EXPECT_EQ(properties().value("True Keys"), (QVariantList{down(RightControl, 7, jis), down(A, 7, jis)}));

    EXPECT_TRUE(block.doChangeBaseKeyEventsToNumberArray({down(volumeUp, 12), up(volumeUp, 12)}));
    EXPECT_EQ(properties().value("True Keys"), (QVariantList{down(leftControl), down(volumeUp, 12)}));
    EXPECT_TRUE(block.doChangeBaseKeyEventsToNumberArray({}));
    EXPECT_TRUE(isNullMarker(properties().value("TrueEventNumber")));
    EXPECT_EQ(properties().value("ControlModifier"), true);
}

// What stays pressed

TEST_F(OutputBlocksTest, KeysAreReleasedWhenTheirBlockStopsActing)
{
    const QVariantMap chord{{"True Keys", QVariantList{down(Command), down(S)}},
                            {"False Keys", QVariantList{up(S), up(Command)}}};
    const struct {
        const char *what;
        std::function<void(Programming &)> stop;
    } cases[] = {
        {"disabled page", [](Programming &programming) { programming.page().doDisable(); }},
        {"no value any more", [](Programming &programming) { programming.send("in", noValue); }},
        {"another key",
         [](Programming &programming) { programming.block("out").doChange("True Keys", QVariantList()); }},
        {"removed block",
         [](Programming &programming) {
             programming.page().doRemoveChildren({shared(&programming.block("out"))});
         }},
        {"end of the programming", [](Programming &programming) { programming.page().tearDown(); }},
    };
    for (const auto &each : cases) {
        Programming programming = oneBlock("SingleKey", chord);
        eventsAfter(programming, 1);
        each.stop(programming);
        EXPECT_EQ(events(), "key 0x01 up 0x100008, key 0x37 up") << each.what;
    }

    // What a block leaves pressed when it turns OFF stays so only while the block runs.
    Programming lock = oneBlock("Mouse Button", {{"OffAction", 5}});
    eventsAfter(lock, 1);
    EXPECT_EQ(eventsAfter(lock, 0), "");
    lock.page().doDisable();
    EXPECT_EQ(events(), "button 0 up");
}

TEST_F(OutputBlocksTest, AnEditedBlockDoesNotReleaseWhatItNeverPressed)
{
    Programming programming(
        {{"in", "TestSource"}, {"one", "Mouse Button", {{"Button", 3}}}, {"other", "Mouse Button"}},
        {"in>one", "in>other"});
    EXPECT_EQ(eventsAfter(programming, 1), "button 3 down, button 0 down");
    programming.block("other").doChange("Button", 3);
    programming.settle("in", 0);
    EXPECT_EQ(events(), "button 0 up, button 3 up");
    EXPECT_EQ(eventsAfter(programming, 1), "button 3 down");
}

TEST_F(OutputBlocksTest, TheEditorHoldsNoButtonThatItsUserNeeds)
{
    setProgramRole(ProgramRole::Editor);
    Programming programming = oneBlock("Mouse Button", {});
    EXPECT_EQ(eventsAfter(programming, 1), "");
    programming.block("out").doChange("Button", 3);
    programming.send("in", 0);
    events();
    EXPECT_EQ(eventsAfter(programming, 1), "button 3 down");
}

// The pointer

TEST_F(OutputBlocksTest, ThePointerGoesBackOnce)
{
    Programming programming = oneBlock("Cursor", {{"XMagnitude", 10}, {"YMagnitude", 5}, {"OffAction", 1}});
    SimulatedDesktop &desktop = testMachine().desktop();
    desktop.position = {7, 7};
    eventsAfter(programming, 1);
    desktop.position = {500, 500}; // the user goes on
    EXPECT_EQ(eventsAfter(programming, 0), "moved by -493,-493");

    // Where the desktop doesn't tell the position, the distance is undone.
    desktop.position = {};
    EXPECT_EQ(eventsAfter(programming, 1), "moved by 10,5");
    EXPECT_EQ(eventsAfter(programming, 0), "moved by -10,-5");

    // Where distances are accelerated, only places are exact, and only the opposite distance undoes one.
    desktop.isAccelerated = true;
    desktop.position = {7, 7};
    eventsAfter(programming, 1);
    EXPECT_EQ(eventsAfter(programming, 0), "moved by -10,-5");
    programming.block("out").doChange("Action", 3);
    eventsAfter(programming, 1);
    EXPECT_EQ(eventsAfter(programming, 0), "moved to 7,7");
}

TEST_F(OutputBlocksTest, NegativeDistancesTurnAround)
{
    Programming programming = oneBlock("Cursor", {});
    auto &block = programming.block<CursorElement>("out");
    block.doChange("XMagnitude", -10);
    block.doChange("XDirection", -7);
    EXPECT_EQ(eventsAfter(programming, 1), "moved by 10,0");
}

// Speed

thread_local int allocations = 0;

TEST_F(OutputBlocksTest, NeedNoMemoryToAct)
{
    if (!__sanitizer_install_malloc_and_free_hooks)
        GTEST_SKIP() << "needs the address sanitizer";
    // The text is too long to go out at once: the simulated desktop needs memory for what it gets.
    Programming programming({{"in", "TestSource"},
                             {"text", "Keyboard String", {{"True Text", "abcdefgh"}}},
                             {"key", "SingleKey", {{"True Keys", QVariantList{down(A)}}}}},
                            {"in>text", "text>key"});
    programming.send("in", 0); // works out the order in which the blocks are evaluated
    auto &source = programming.block<TestSourceElement>("in");
    PageController *pages = RootGroup::defaultRootGroup()->pageController();
    __sanitizer_install_malloc_and_free_hooks([](const volatile void *, size_t) { ++allocations; },
                                              [](const volatile void *) {});
    for (source.next = 1; source.next >= 0; --source.next) {
        allocations = 0;
        source.requestPageUpdates();
        pages->updatePages();
        EXPECT_EQ(allocations, 0);
        EXPECT_EQ(events().empty(), source.next == 0);
    }
}

} // namespace

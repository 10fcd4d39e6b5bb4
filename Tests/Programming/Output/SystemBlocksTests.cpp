#include "Support/Programming.h"

#include "Support/TestMachine.h"

#include "Applications/ApplicationFiles.h"
#include "Applications/ProcessMonitor.h"
#include "Basics/CorvaneUndoManager.h"
#include "Platform/Folders.h"
#include "Platform/Simulated/SimulatedOtherPrograms.h"
#include "Programming/Output/AppleScriptElement.h"
#include "Programming/Output/ApplicationElement.h"
#include "Programming/Output/BeepElement.h"
#include "Programming/Output/PropertyElement.h"

#include <QFile>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

std::shared_ptr<ActionElement> made(const char *type, QVariantMap settings = {})
{
    settings.insert("Type", type);
    return ActionElement::actionElementWithDictionary(settings);
}

QVariant property(const ActionElement &block, const char *key)
{
    QVariantMap properties;
    block.addPropertiesToDictionary(properties);
    return properties.value(key);
}

QString happened()
{
    testMachine().settle();
    QStringList events = testMachine().desktop().takeEvents();
    for (QString &event : events)
        event = event.section(' ', 1);
    return events.join("; ");
}

TEST(SystemBlocks, KeepWhatTheyDoNotKnowAndComeBackTheSame)
{
    const QVariantMap foreign{
        {"Alias", QByteArray("\1\2")}, {"Source", QByteArray("compiled")}, {"True Action", "Later"}};
    for (const char *type : {"Beep", "Finder", "URLElement", "AppleScript", "BooleanAppleScript",
                             "IntegerAppleScript", "Application", "Property", "Safety"}) {
        QVariantMap read = foreign;
        read.insert("UserVisibleType", "from the palette");
        const QVariantMap written = made(type, read)->dictRepresentation();
        QVariantMap expected = written;
        expected.insert(foreign);
        expected.remove("UserVisibleType");
        EXPECT_TRUE(areEqual(written, expected) &&
                    areEqual(made(type, written)->dictRepresentation(), written))
            << type;
    }
}

TEST(URLElement, CompletesWhatUsersType)
{
    const std::pair<QString, QString> cases[] = {
        {"example.org/a", "http://example.org/a"},
        {"localhost:8080/a", "http://localhost:8080/a"},
        {"mailto:a@example.org", "mailto:a@example.org"},
        {"https://example.org/?q=a%20b", "https://example.org/?q=a%20b"},
        {"file://~/a%20b", "file://" + Folders::home() + "/a%20b"},
        {"", ""}};
    for (const auto &[stored, opened] : cases)
        EXPECT_EQ(as<URLElement>(made("URLElement", {{URLElement::resourceURLKey, stored}}))
                      ->normalizedResourceURL()
                      .toString(QUrl::FullyEncoded),
                  opened);
}

TEST(FinderElement, ARelativePathFollowsTheUserAndUndoBringsTheOldOneBack)
{
    const QString others = Folders::users() + "/someone else/100% #1.txt";
    Programming programming{{{"item", "Finder", FinderElement::defaultDictionaryWithPath(others)}}};
    auto &item = programming.block<FinderElement>("item");
    const auto undo = CorvaneUndoManager::currentUndoManager();
    undo->endTurn();
    item.doChange("RelativePath", 1);
    EXPECT_EQ(item.path(), Folders::home() + "/100% #1.txt");
    EXPECT_EQ(item.dictRepresentation().value("Path"), "~/100% #1.txt");
    undo->endTurn();
    undo->undo();
    EXPECT_EQ(item.dictRepresentation().value("Path"), others);

    item.doChange("RelativePath", 1);
    item.doChange("Path", "/nowhere/a.txt");
    EXPECT_EQ(property(item, "RelativePath"), 0);
}

/// It can lie on a network share that hangs, and the whole editor with it.
TEST(FinderElement, ShowsTheNameOfAnApplicationWhenItsFileHasAnswered)
{
    QFile entry(Folders::home() + "/far.desktop");
    ASSERT_TRUE(entry.open(QFile::WriteOnly));
    entry.write("[Desktop Entry]\nType=Application\nName=Far Editor\n");
    entry.close();
    const auto block = made("Finder", {{"Path", entry.fileName()}, {"ApplicationPath", entry.fileName()}});
    QStringList shown;
    const auto show = [&] {
        shown << block->imageBuilder().backgroundPrimaryValue
              << block->settingsLines().filter("Application:");
    };
    Observations observations;
    observations.observe(ApplicationNameFound, [&](const Notification &) { show(); });
    show();
    testMachine().settle();
    EXPECT_EQ(shown, QStringList({"far", "Application: far", "Far Editor", "Application: Far Editor"}));
}

TEST(BeepElement, FindsASoundThatLiesElsewhereByItsName)
{
    testMachine().otherPrograms().installedSounds = {{Sounds::Place::System, {"/system/Ping.oga"}},
                                                     {Sounds::Place::User, {"/own/Ping.wav"}}};
    happened();
    FileActions actions;
    BeepElement::playSound("file:///elsewhere/Ping.aiff", actions);
    BeepElement::playSound(BeepElement::namedSoundURL + QString("/Ping"), actions);
    EXPECT_EQ(happened(), "sound /own/Ping.wav; sound /own/Ping.wav");
}

class ScriptTest : public testing::Test
{
protected:
    void start(const ScriptComponent::Outcome &outcome, double seconds = 0)
    {
        testMachine().otherPrograms().outcome = outcome;
        testMachine().otherPrograms().scriptSeconds = seconds;
        programming.send("key", 0);
        programming.send("key", 1);
        testMachine().settle();
    }

    Programming programming{{{"key", "TestSource"},
                             {"script",
                              "IntegerAppleScript",
                              {{"Source", "#!/bin/sh"}, {"UseInitialValue", true}, {"InitialValue", 9}}}},
                            {"key>script"}};
    AppleScriptElement &script = programming.block<AppleScriptElement>("script");
};

TEST_F(ScriptTest, GivesNumbersAndTellsWhyNot)
{
    const struct {
        QVariantMap settings;
        ScriptComponent::Outcome outcome;
        qint32 value;
        int problem;
    } cases[] = {{{}, {0, "many"}, 9, 4},
                 {{}, {0, "-41.6"}, -42, 0},
                 {{}, {2, "5"}, -42, 3},
                 {{}, {0, "-1e30"}, -INT32_MAX, 0},
                 {{}, {0, "true"}, 1, 0},
                 {{{"Source", "beep 2"}}, {0, "5"}, 1, 2},
                 {{{"Source", "#!/nowhere"}}, {0, "5"}, 1, 2},
                 {{{"Internal", false}, {"Path", "~/script"}}, {0, "5"}, 1, 1}};
    for (const auto &each : cases) {
        script.setProperties(each.settings);
        start(each.outcome);
        EXPECT_EQ(std::pair(programming.output("script"), property(script, "MessageIsError").toInt()),
                  std::pair(each.value, each.problem));
    }

    QFile file(script.path());
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("#!/bin/sh\n") && file.flush());
    happened();
    start({0, "5"});
    EXPECT_EQ(happened(), "script ~/script");
    EXPECT_EQ(programming.output("script"), 5);
}

TEST_F(ScriptTest, OnlyTheLastRunOfABlockThatIsStillThereCounts)
{
    script.setProperty(1, "ResultPendingBehavior");
    start({0, "1"}, 2);
    EXPECT_EQ(programming.output("script"), noValue);
    start({0, "2"}, 1);
    testMachine().advance(3);
    EXPECT_EQ(programming.output("script"), 2);

    start({0, "3"}, 1);
    programming.page().resetChildValues();
    testMachine().advance(2);
    EXPECT_EQ(programming.output("script"), 9);

    start({0, "4"}, 1);
    programming.page().removeChild(shared(&script));
    testMachine().advance(2);
}

TEST_F(ScriptTest, GoesOnWithTheOneFromBeforeWhileAnotherIsWritten)
{
    const auto write = [&](const char *source) {
        script.setProperty(source, "Source");
        happened();
    };
    write("#!/bin/sh\nold");
    start({0, "5"}, 1);
    script.beginWriting();
    write("#!/bin/sh\nha");
    testMachine().advance(2);
    EXPECT_EQ(programming.output("script"), 5) << "a letter ends no run";

    happened();
    start({});
    EXPECT_EQ(happened(), "script old");
    write("#!/bin/sh\nhalf");
    script.finishWriting();
    start({});
    EXPECT_EQ(happened(), "script half");
}

/// Its output could hold a key down.
TEST(AppleScriptElement, TurnsOffAfterARunAlsoWhenThePressAfterFoundNoScript)
{
    Programming programming{
        {{"key", "TestSource"},
         {"script",
          "AppleScript",
          {{"Source", "#!/bin/sh"}, {"ResultPendingBehavior", 2}, {"ResultPendingValue", 1}}}},
        {"key>script"}};
    testMachine().otherPrograms().outcome = {};
    testMachine().otherPrograms().scriptSeconds = 2;
    const auto press = [&] {
        programming.send("key", 1);
        programming.send("key", 0);
        testMachine().settle();
    };
    press();
    EXPECT_EQ(programming.output("script"), 1);
    programming.block<AppleScriptElement>("script").setProperty(false, "Internal");
    press();
    testMachine().advance(3);
    EXPECT_EQ(programming.output("script"), 0);
}

TEST_F(ScriptTest, NothingRunsInADisabledPageEvenWhenPreloaded)
{
    programming.page().disable();
    happened();
    script.setProperties({{"Preload", true}, {"Source", "#!/bin/sh\nharm"}});
    start({});
    EXPECT_EQ(happened(), "");
}

TEST_F(ScriptTest, BlocksWithoutAnInitialValueHaveNoSayInIt)
{
    const std::shared_ptr<Object> plain = made("AppleScript"), other = made("BooleanAppleScript"),
                                  own = shared(&script);
    EXPECT_EQ(PropertyHolder::commonPropertiesOfObjects({plain, own, plain}).value("InitialValue"), 9);
    EXPECT_FALSE(PropertyHolder::commonPropertiesOfObjects({plain, own, other}).contains("InitialValue"));
}

/// One may click again and again, so that nobody can use the mouse.
TEST(SafetyElement, EndsAllScripts)
{
    Programming programming{{{"key", "TestSource"}, {"stop", "Safety"}}, {"key>stop"}};
    testMachine().otherPrograms().scriptSeconds = 1;
    testMachine().scripts().run({"#!/bin/sh"}, [](const auto &) { ADD_FAILURE(); });
    programming.send("key", 1);
    testMachine().advance(2);
}

/// No key is needed to start these blocks, so only their tree keeps them still.
TEST(SystemBlocks, OfAnImportDoNothingBeforeTheyAreTakenOver)
{
    ProcessMonitor::sharedProcessMonitor();
    const QVariantMap runs{{"Processes", QVariantList{QVariantMap{{"Path", "/usr/bin/game"}, {"Layer", 1}}}}};
    TestDocument names;
    const auto import = std::make_shared<RootGroup>();
    import->buildPages({names.page({{"game",
                                     "Application",
                                     { { "ProcessInfo",
                                         runs } }},
                                    {"repeat", "Auto-Repeater"},
                                    {"script",
                                     "AppleScript",
                                     { {"Source", "#!/bin/sh\nharm"},
                                       { "Preload",
                                         true } }},
                                    { "sound",
                                      "Beep" }},
                                   {"game>repeat", "repeat>script", "game>sound"})});
    const auto play = [] {
        auto &applications = testMachine().applications();
        const Application game = applications.launch("/usr/bin/game");
        applications.bringToFront(game);
        testMachine().advance(0.25);
        applications.quit(game);
        return happened();
    };
    happened();
    EXPECT_EQ(play(), "");
    const auto pages = import->children();
    import->removeAllChildren();
    RootGroup::defaultRootGroup()->enable();
    RootGroup::defaultRootGroup()->doAddChildren(pages);
    EXPECT_EQ(play(), "sound alert; script harm");
}

TEST(PropertyElement, FollowsItsTargetThroughPasteRenameAndRemoval)
{
    TestDocument names;
    const auto pasted =
        RootGroup::pastedChildrenFromArray({names.page({{"switch", "Property", {{"Target", "512"}}}}),
                                            names.page({}, {}, {{"Identifier", "512"}, {"Title", "Old"}})},
                                           false);
    const auto root = std::make_shared<RootGroup>();
    root->doAddChildren(pasted);
    const auto block = root->allDescendantsOfKind<PropertyElement>().at(0);
    EXPECT_EQ(block->targetCollection(), pasted[1]);

    pasted[1]->setProperty("New", "Title");
    root->doRemoveChildren({pasted[1]});
    EXPECT_EQ(property(*block, "HasMissingTarget"), true);
    EXPECT_EQ(block->imageBuilder().backgroundPrimaryValue, "New (Missing)");
    root->doAddChildren({pasted[1]});
    EXPECT_EQ(property(*block, "HasMissingTarget"), false);
}

TEST(PropertyElement, DocumentsHoldWhatTheUserChose)
{
    Programming programming{
        {{"key", "TestSource"}, {"switch", "Property", {{"True Action", "Toggle"}, {"Target", "512"}}}},
        {"key>switch"}};
    const auto root = RootGroup::defaultRootGroup();
    root->buildPages({QVariantMap{{"Type", "Page"}, {"Identifier", "512"}, {"Enabled", 0}}});
    const auto mode = as<ElementPage>(root->children().back());
    const auto press = [&] {
        programming.send("key", 1);
        programming.send("key", 0);
    };
    const auto stored = [&] { return mode->dictRepresentation()["Enabled"]; };
    const auto undo = CorvaneUndoManager::currentUndoManager();

    press();
    EXPECT_TRUE(mode->isEnabled());
    EXPECT_EQ(stored(), 0);
    undo->endTurn();
    mode->doChangeTitleTo("Mode");
    press();
    undo->endTurn();
    undo->undo();
    EXPECT_FALSE(mode->isEnabled()) << "the undo of the title is no switch";

    mode->doEnable();
    EXPECT_EQ(stored(), 1);
    press();
    EXPECT_FALSE(mode->isEnabled());
    EXPECT_EQ(stored(), 1);
    press();
    mode->doDisable();
    EXPECT_EQ(stored(), 0);
    root->removeChild(mode);
    undo->removeAllActions();
}

TEST(ApplicationElement, ActsOnNothingThatRanBeforeItLooked)
{
    ProcessMonitor::sharedProcessMonitor();
    Programming programming{
        {{"runs", "Application", {{"Path", "/usr/bin/game"}, {"Layer", 0}}}, {"sound", "Beep"}},
        {"runs>sound"}};
    SimulatedApplications &applications = testMachine().applications();
    happened();
    applications.catchUp([&] { applications.launch("/usr/bin/game"); });
    EXPECT_EQ(programming.output("runs"), 1);
    EXPECT_EQ(happened(), "");
    applications.quit(applications.all().front());
    applications.launch("/usr/bin/game");
    EXPECT_EQ(happened(), "sound alert");
}

TEST(ApplicationElement, FollowsEditsAndModifiers)
{
    Programming programming{
        {{"key", "TestSource"}, {"shift", "Modifier", {{"Name", "Shift"}}}, {"runs", "Application"}},
        {"key>shift"}};
    auto &block = programming.block<ApplicationElement>("runs");
    EXPECT_EQ(programming.output("runs"), 0);
    block.doAddProcessInfo(ProcessInfo::processInfoWithPath("/usr/bin/absent", ProcessInfo::NotRunning));
    EXPECT_EQ(programming.output("runs"), 1);

    programming.block<ModifierElement>("shift").doActivateIdentifier(block.identifier(),
                                                                     ModifierElement::RequiredOff);
    programming.send("key", 1);
    EXPECT_EQ(programming.output("runs"), 0);
    programming.send("key", 0);
    EXPECT_EQ(programming.output("runs"), 1);
}

} // namespace

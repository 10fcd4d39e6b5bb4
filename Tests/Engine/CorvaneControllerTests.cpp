#include "Basics/ProductFolder.h"
#include "Engine/CorvaneController.h"

#include "Applications/ProcessMonitor.h"
#include "Basics/CorvanePrefs.h"
#include "Basics/StartupStep.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Support/Programming.h"
#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

class CorvaneControllerTest : public testing::Test
{
protected:
    ~CorvaneControllerTest() override
    {
        engine.flush();
        CorvanePrefs::sharedPrefs().masterEnable = true;
    }

    void save(const QVariantList &programming) const
    {
        ASSERT_TRUE(writePropertyListFile(applicationSupportFolder() + "/Programming.plist", programming));
    }

    CorvaneController &engine = CorvaneController::sharedInstance();
    TestDocument document;
};

/// Holding the key for a second switches the lamp on, wherever the user is; "off" works in the game only, and
/// not while "lock" is held.
TEST_F(CorvaneControllerTest, RunsTheProgrammingOfTheDocument)
{
    ProcessMonitor::sharedProcessMonitor();
    const QString game = "/Applications/Game.app";
    const QVariantMap condition{{"Processes", QVariantList{QVariantMap{{"Path", game}, {"Layer", 1}}}}};
    save({document.page({{"key", "TestSource"},
                         {"held", "Delay", {{"Duration", 1.0}}},
                         {"off", "TestSource"},
                         {"latch", "BooleanLatch"},
                         {"lamp", "TestActor"}},
                        {"key>held", "held>latch:0", "off>latch:1", "latch>lamp"}),
          TestDocument::group(
              {document.page({{"lock", "TestSource"},
                              {"locked",
                               "Modifier",
                               {{"Name", "Locked"},
                                {"Scope", 1},
                                {"Active When False", QVariantList{document.identifier("shot")}}}}},
                             {"lock>locked"}),
               document.page({{"shot", "TestGated"}, {"sound", "TestActor"}}, {"shot>sound"})},
              {{"ProcessInfo", condition}})});
    engine.start();
    EXPECT_TRUE(engine.isRunning());
    const auto &lamp = document.block<TestActorElement>("lamp");
    const auto hold = [&](double seconds) {
        document.send("key", 1);
        testMachine().advance(seconds);
        document.send("key", 0);
    };
    hold(0.5);
    EXPECT_TRUE(lamp.acted.isEmpty());
    hold(1.5);
    hold(1.5);
    document.send("off", 1);
    document.send("off", 0);
    EXPECT_EQ(lamp.acted, (QList<qint32>{1, 0}));

    auto &shot = document.block<TestGatedElement>("shot");
    const auto shoot = [&] {
        for (const int value : {1, 0}) {
            shot.next = value;
            if (shot.requestPageUpdates())
                RootGroup::defaultRootGroup()->pageController()->updatePages();
        }
        return document.block<TestActorElement>("sound").acted.size();
    };
    EXPECT_EQ(shoot(), 0);
    testMachine().applications().bringToFront(testMachine().applications().launch(game));
    EXPECT_EQ(shoot(), 2);
    document.send("lock", 1);
    EXPECT_EQ(shoot(), 2);
    document.send("lock", 0);
    EXPECT_EQ(shoot(), 4);
}

/// The editor's splash lets the main loop turn when it appears.
TEST_F(CorvaneControllerTest, TypesAlsoWhenTheDriverConnectsWhileTheDocumentLoads)
{
    save({document.page({{"key", "TestSource"}, {"text", "Keyboard String", {{"True Text", "a"}}}},
                        {"key>text"})});
    Observations splash;
    splash.observe(EditorDelegateStartupStep, [](const Notification &) { testMachine().settle(); });
    engine.start();
    testMachine().settle();
    document.send("key", 1);
    testMachine().advance(1);
    EXPECT_EQ(testMachine().desktop().takeEvents().size(), 2);
}

/// The thread that types may stand still with the machine as soon as we have let go.
TEST_F(CorvaneControllerTest, WhatWaitedBeforeASleepIsNotTypedAfterIt)
{
    const QVariantMap slowly{{"True Text", "abcdef"}, {"Limit Key Speed", true}, {"Keys Per Second", 10}};
    save({document.page({{"hold", "TestSource"},
                         {"button", "Mouse Button", {{"Button", 3}}},
                         {"key", "TestSource"},
                         {"text", "Keyboard String", slowly},
                         {"click", "Mouse Button", {{"Button", 4}}}},
                        {"hold>button", "key>text", "text>click"})});
    engine.start();
    testMachine().settle();
    const auto events = [](double seconds) {
        testMachine().advance(seconds);
        QStringList lines = testMachine().desktop().takeEvents();
        for (QString &line : lines)
            line = line.section(' ', 1);
        return lines.join(", ").toStdString();
    };
    document.send("hold", 1);
    document.send("key", 1);
    EXPECT_EQ(events(0.15), "button 3 down, key 0x00 down, key 0x00 up, key 0x0B down, key 0x0B up");
    engine.suspend();
    engine.resume();
    EXPECT_EQ(events(2), "button 3 up");
    for (const int value : {0, 1})
        document.send("key", value);
    EXPECT_EQ(events(0.15), "key 0x00 down, key 0x00 up, key 0x0B down, key 0x0B up");
}

TEST_F(CorvaneControllerTest, StaysOffAtTheNextStartOnceTheUserSwitchedEverythingOff)
{
    save({document.page({{"key", "TestSource"}, {"lamp", "TestActor"}}, {"key>lamp"})});
    for (const bool isOn : {false, true}) {
        CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
        prefs.masterEnable = isOn;
        ASSERT_TRUE(prefs.writeToDisk(false));
        prefs.masterEnable = !isOn;
        prefs.readFromDisk();
        engine.start();
        document.send("key", 1);
        EXPECT_EQ(document.block<TestActorElement>("lamp").acted.size(), isOn);
        engine.flush();
    }
}

TEST_F(CorvaneControllerTest, RestsAndComesBack)
{
    save({document.page({{"key", "TestSource"}, {"lamp", "TestActor"}}, {"key>lamp"})});
    const auto root = RootGroup::defaultRootGroup();
    const auto lights = [&] {
        document.send("key", 0);
        document.send("key", 1);
        return document.block<TestActorElement>("lamp").acted.size();
    };
    engine.start();
    EXPECT_EQ(lights(), 1);
    engine.suspend();
    EXPECT_TRUE(engine.isRunning());
    EXPECT_EQ(lights(), 1);
    CorvanePrefs::sharedPrefs().masterEnable = false;
    engine.resume();
    EXPECT_EQ(lights(), 1) << "the user switched everything off meanwhile";
    CorvanePrefs::sharedPrefs().masterEnable = true;
    engine.resume();
    EXPECT_EQ(lights(), 3);

    engine.flush();
    EXPECT_FALSE(engine.isRunning());
    EXPECT_TRUE(root->children().empty());
    engine.rebuild();
    EXPECT_EQ(root->children().size(), 1u);
    EXPECT_EQ(lights(), 1);
    engine.stop();
    EXPECT_FALSE(engine.isRunning());
    EXPECT_EQ(root->children().size(), 1u);
}

} // namespace

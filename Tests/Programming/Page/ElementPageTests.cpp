#include "Support/Programming.h"

#include "Support/TestMachine.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/Log.h"
#include "Programming/Timing/TimingElement.h"
#include "Programming/Tree/Workspace.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// Calls a function each time it is evaluated.
class ProbeElement : public TestActorElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool) override
    {
        if (eventBrought(input()) && evaluated)
            evaluated();
        return false;
    }
    std::function<void()> evaluated;
};
const ElementClass ProbeElement::classObject{
    "ProbeElement", TestActorElement::classObject, makeElement<ProbeElement>, {.type = "Probe"}};

PageController &pageController() { return *RootGroup::defaultRootGroup()->pageController(); }

TEST(ElementPage, SweepsAsOftenAsItOwes)
{
    const Programming programming({{"key", "TestSource"}, {"probe", "Probe"}}, {"key>probe"});
    int evaluations = 0;
    programming.block<ProbeElement>("probe").evaluated = [&] { ++evaluations; };
    ActionElement &key = programming.block("key");
    key.requestPageUpdates(3);
    EXPECT_TRUE(key.requestPageUpdates()) << "no pass runs";
    pageController().updatePages();
    EXPECT_EQ(evaluations, 3) << "the largest request counts";
    pageController().updatePages();
    EXPECT_EQ(evaluations, 3);
    EXPECT_FALSE(key.requestPageUpdates(0));
}

TEST(ElementPage, EndsPassesOfPagesThatNeverRest)
{
    const Programming programming({{"key", "TestSource"}, {"probe", "Probe"}, {"actor", "TestActor"}},
                                  {"key>probe", "key>actor"});
    ActionElement &key = programming.block("key");
    programming.block<ProbeElement>("probe").evaluated = [&] {
        EXPECT_FALSE(key.requestPageUpdates()) << "the running pass takes it";
    };
    LogCapture log;
    programming.send("key", 1);
    EXPECT_EQ(log.messages().size(), 1);
    EXPECT_EQ(programming.page().schedule(), nullptr);

    programming.block<ProbeElement>("probe").evaluated = nullptr;
    programming.send("key", 0);
    EXPECT_EQ(programming.block<TestActorElement>("actor").acted, (QList<qint32>{1, 0}))
        << "the keys come up again";
}

TEST(ElementPage, CanBeChangedByTheBlocksThatItEvaluates)
{
    const Programming programming(
        {{"key", "TestSource"}, {"probe", "Probe"}, {"toggle", "Toggle"}, {"delay", "Delay"}},
        {"key>probe", "key>toggle", "key>delay"});
    auto &probe = programming.block<ProbeElement>("probe");
    bool resets = true;
    probe.evaluated = [&] {
        if (std::exchange(resets, false))
            programming.page().resetChildValues();
    };
    programming.send("key", 1);
    EXPECT_EQ(programming.output("toggle"), 0) << "what came before the reset counts no more";
    programming.send("key", 0);
    programming.send("key", 1);
    EXPECT_EQ(programming.output("toggle"), 1);

    const auto toggle = shared(&programming.block("toggle"));
    probe.evaluated = [&] { programming.page().removeAllChildren(); };
    programming.send("key", 0);
    EXPECT_TRUE(programming.page().children().empty());
    testMachine().advance(5);
    EXPECT_EQ(toggle->connections().inputAtIndex(0)->outputConnection(), nullptr);
}

TEST(ElementPage, KeepsActionsOffWhereItDoesNotRun)
{
    const Programming programming({{"key", "TestSource"}, {"actor", "TestActor"}}, {"key>actor"});
    auto &actor = programming.block<TestActorElement>("actor");
    programming.page().doDisable();
    programming.send("key", 1);
    EXPECT_EQ(programming.output("actor"), 1) << "the editor shows it";
    programming.page().doEnable();
    programming.send("key", noValue);
    EXPECT_EQ(programming.output("actor"), noValue);
    EXPECT_TRUE(actor.acted.isEmpty());
    programming.send("key", 1);
    EXPECT_EQ(actor.acted, QList<qint32>{1});
}

TEST(ElementPage, ResetsItsBlocksWhenItIsToldTo)
{
    const struct {
        QVariantMap settings;
        bool whileItRests, afterwards;
    } cases[] = {{{}, true, true},
                 {{{"ResetBeforeDisable", true}}, false, false},
                 {{{"ResetBeforeEnable", true}}, true, false}};
    for (const auto &[settings, whileItRests, afterwards] : cases) {
        const Programming programming({{"key", "TestSource"}, {"toggle", "Toggle"}}, {"key>toggle"},
                                      settings);
        programming.send("key", 1);
        RootGroup::defaultRootGroup()->suspend();
        EXPECT_EQ(programming.output("toggle"), whileItRests);
        RootGroup::defaultRootGroup()->enable();
        EXPECT_EQ(programming.output("toggle"), afterwards);
    }
}

/// Counts what it is to draw.
class CountingWorkspace : public Workspace
{
public:
    void setNeedsDisplayInRect(const QRectF &) override { ++rects; }
    void connectionChanged(const SingleConnection &) override { ++connections; }
    void elementChanged(const ActionElement &) override {}
    int rects = 0, connections = 0;
};

TEST(ElementPage, LetsChangedPointsFlashWhileItIsShown)
{
    const Programming programming({{"key", "TestSource"}, {"and", "AND", {{"Input Count", 3}}}},
                                  {"key>and", "key>and:2"});
    ElementPage &page = programming.page();
    CountingWorkspace workspace;
    page.setWorkspace(&workspace);
    programming.send("key", 1);
    EXPECT_EQ(workspace.connections, 4);
    testMachine().advance(1);
    EXPECT_EQ(workspace.rects, 0) << "the page is not in front";

    page.becomeFrontPage();
    programming.send("key", 0);
    testMachine().advance(0.1);
    EXPECT_EQ(workspace.rects, 2 * 4);
    programming.block("and").setProperty(2u, "Input Count"); // one of the points that flash goes
    testMachine().advance(1);
    const int afterTheFlash = workspace.rects;
    EXPECT_GE(afterTheFlash, 12);
    testMachine().advance(1);
    EXPECT_EQ(workspace.rects, afterTheFlash);

    const QPointF output = programming.block("key").connections().outputAtIndex(0)->locationInWorkspace();
    EXPECT_EQ(page.elementAtHitAtWorkspaceLocation(output + QPointF(16, 6)).get(), &programming.block("key"));
    EXPECT_EQ(page.elementAtHitAtWorkspaceLocation(output + QPointF(17, 6)), nullptr);
    page.resignFrontPage();
    page.setWorkspace(nullptr);
}

/// Fires at each interval.
class MetronomeElement : public TimingElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    using TimingElement::startTimer;
    bool handleTimer() override
    {
        beats << std::round((testMachine().clock().uptime() - started) / 1e7) / 100;
        return true;
    }
    qint64 started = testMachine().clock().uptime();
    QList<double> beats; ///< seconds after it was made
};
const ElementClass MetronomeElement::classObject{
    "MetronomeElement", TimingElement::classObject, makeElement<MetronomeElement>, {.type = "Metronome"}};

TEST(Timing, StaysOnItsGrid)
{
    const Programming programming({{"metronome", "Metronome"}}, QStringList());
    auto &metronome = programming.block<MetronomeElement>("metronome");
    metronome.startTimer(0.5);
    testMachine().advance(1.1);
    testMachine().setWallClock(testMachine().clock().now() - 3600);
    testMachine().advance(0.5);
    testMachine().setWallClock(testMachine().clock().now() + 7200);
    testMachine().advance(0.5);
    EXPECT_EQ(metronome.beats, (QList<double>{0.5, 1, 1.5, 2})) << "whatever happens to the clock";

    metronome.beats.clear();
    metronome.startTimer(0.2); // 2.1 s: the last firing was due at 2 s
    testMachine().advance(0.25);
    metronome.startTimer(0.05);
    testMachine().advance(0.03);
    EXPECT_EQ(metronome.beats, (QList<double>{2.2, 2.35}));
    const auto kept = shared(&metronome);
    programming.page().removeChild(kept);
    testMachine().advance(5);
    EXPECT_EQ(kept->beats.size(), 2);
}

} // namespace

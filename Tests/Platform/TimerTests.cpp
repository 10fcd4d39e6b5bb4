#include "Platform/Timer.h"

#include "Support/TestMachine.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

class TimerTest : public testing::Test
{
protected:
    double elapsed() const { return std::round((now() - begin) * 1e6) / 1e6; }
    /// A handler that notes when it was called.
    Timer::Handler note()
    {
        return [this] { firings.push_back(elapsed()); };
    }
    Timer::Handler note(const char *who)
    {
        return [this, who] { calls.push_back(who); };
    }
    std::vector<double> firingsIn(double seconds)
    {
        firings.clear();
        testMachine().advance(seconds);
        return firings;
    }

    const Moment begin = now();
    std::vector<double> firings;
    std::vector<std::string> calls;
    Timer timer;
};

TEST_F(TimerTest, FiresOnceOrAtEachInterval)
{
    Timer repeating;
    timer.startOnce(begin + 0.1, note());
    EXPECT_THAT(firingsIn(0.099), IsEmpty());
    EXPECT_TRUE(timer.isValid());
    EXPECT_THAT(firingsIn(10), ElementsAre(0.1));
    EXPECT_FALSE(timer.isValid());

    repeating.start(begin + 11, 0.3, note());
    EXPECT_THAT(firingsIn(1.6), ElementsAre(11, 11.3, 11.6));
}

TEST_F(TimerTest, ADateInThePastFiresAtOnceAndLateFiringsAreNotMadeUp)
{
    timer.start(begin - 2.5, 1, note());
    EXPECT_THAT(firingsIn(0), ElementsAre(0));
    EXPECT_THAT(firingsIn(1), ElementsAre(0.5));
    testMachine().clock().sleep(3.7);
    EXPECT_THAT(firings, ElementsAre(0.5)) << "sleeping runs no timers";
    EXPECT_THAT(firingsIn(1), ElementsAre(4.7, 5.5));
}

TEST_F(TimerTest, CanBeMovedPutOffForEverAndBroughtBack)
{
    timer.start(begin + 1, 10, note());
    timer.setFireDate(begin + 2);
    EXPECT_NEAR(timer.fireDate(), begin + 2, 1e-6);
    EXPECT_THAT(firingsIn(3), ElementsAre(2));
    timer.setFireDate(distantFuture);
    EXPECT_EQ(timer.fireDate(), distantFuture);
    EXPECT_THAT(firingsIn(1e6), IsEmpty());
    EXPECT_TRUE(timer.isValid());
    timer.setFireDate(now() + 1);
    EXPECT_THAT(firingsIn(1), ElementsAre(1'000'004));

    timer.invalidate();
    timer.setFireDate(now());
    EXPECT_THAT(firingsIn(100), IsEmpty());
    EXPECT_FALSE(timer.isValid());
}

TEST_F(TimerTest, EqualMomentsFireInTheOrderInWhichTheyWereSet)
{
    Timer second, third, late;
    late.startOnce(begin + 2, note("late"));
    third.startOnce(begin + 1, note("third"));
    timer.startOnce(begin + 1, note("first"));
    second.startOnce(begin + 5, note("second"));
    second.setFireDate(begin + 1);
    third.setFireDate(begin + 1);
    testMachine().advance(2);
    EXPECT_THAT(calls, ElementsAre("first", "second", "third", "late"));
}

TEST_F(TimerTest, WhatATurnQueuedRunsBeforeTheNextTimer)
{
    MainLoop &loop = testMachine().mainLoop();
    Timer next;
    timer.startOnce(begin + 1, [&] {
        loop.callLater([&] {
            calls.push_back("queued");
            loop.callLater(note("queued by queued"));
            loop.callAfterTurn(note("after queued"));
        });
        loop.callAfterTurn(note("after timer"));
        calls.push_back("timer");
    });
    next.startOnce(begin + 1, note("next timer"));
    testMachine().advance(1);
    EXPECT_THAT(calls, ElementsAre("timer", "after timer", "queued", "after queued", "queued by queued",
                                   "next timer"));
}

TEST_F(TimerTest, AHandlerMayMoveRestartEndOrDestroyItsTimer)
{
    timer.start(begin + 1, 1, [&] {
        firings.push_back(elapsed());
        timer.setFireDate(now() + 4);
    });
    EXPECT_THAT(firingsIn(6), ElementsAre(1, 5));

    const std::string text = "what the handler holds must outlive its call";
    timer.startOnce(begin + 7, [this, text] {
        timer.startOnce(begin + 8, note());
        calls.push_back(text);
    });
    EXPECT_THAT(firingsIn(3), ElementsAre(8));
    EXPECT_THAT(calls, ElementsAre(text));

    auto dying = std::make_unique<Timer>();
    dying->start(begin + 10, 1, [&] {
        firings.push_back(elapsed());
        dying.reset();
    });
    EXPECT_THAT(firingsIn(5), ElementsAre(10));
}

TEST_F(TimerTest, RestsWhileModalAndFiresOnceAfterwards)
{
    MainLoop &loop = testMachine().mainLoop();
    Timer animation;
    timer.start(begin + 1, 1, note());
    animation.start(begin + 2, 2, note("animation"), WhileModal::Fire);
    loop.beginModal();
    loop.beginModal();
    loop.endModal();
    EXPECT_THAT(firingsIn(4.5), IsEmpty());
    EXPECT_THAT(calls, ElementsAre("animation", "animation"));
    loop.endModal();
    EXPECT_THAT(firingsIn(1), ElementsAre(4.5, 5));
}

TEST_F(TimerTest, IsNotFiredAgainWithinItsHandler)
{
    timer.start(begin + 1, 1, [&] {
        firings.push_back(elapsed());
        if (firings.size() == 1)
            testMachine().advance(3.5); // as a modal window does
    });
    EXPECT_THAT(firingsIn(5), ElementsAre(1, 4.5, 5));
}

TEST_F(TimerTest, ChangesOfTheWallClockMakeItNeitherLateNorEarly)
{
    for (const double change : {-86400.0, 86400.0}) {
        const qint64 before = testMachine().clock().uptime();
        qint64 fired = 0;
        timer.startOnce(now() + 10, [&] { fired = testMachine().clock().uptime(); });
        testMachine().advance(5);
        testMachine().setWallClock(now() + change);
        EXPECT_NEAR(timer.fireDate(), now() + 5, 1e-6);
        testMachine().advance(20);
        EXPECT_EQ(fired - before, 10'000'000'000);
    }
}

TEST_F(TimerTest, MayOutliveItsMachine)
{
    Timer survivor;
    {
        SimulatedMachine machine;
        survivor.start(now() + 1, 1, note());
    }
    EXPECT_FALSE(survivor.isValid());
    survivor.setFireDate(now());
    EXPECT_EQ(&Machine::current(), &testMachine());
}

TEST(ClockTest, MomentsCountFrom2001)
{
    const QDateTime dateTime = QDateTime::fromString("2000-12-31T23:59:58.750Z", Qt::ISODateWithMs);
    EXPECT_EQ(momentOf(dateTime), -1.25);
    EXPECT_EQ(dateTimeOf(-1.25), dateTime);
}

TEST(SimulatedMachineTest, RunsUntilStoppedOrUntilNothingIsLeft)
{
    MainLoop &loop = testMachine().mainLoop();
    Timer timer;
    const Moment begin = now();
    timer.start(begin + 60, 60, [&] {
        if (now() > begin + 3000)
            loop.stop(3);
    });
    EXPECT_EQ(loop.run(), 3);
    EXPECT_NEAR(now(), begin + 3060, 1e-6);
    timer.invalidate();
    EXPECT_EQ(loop.run(), 0);
}

} // namespace

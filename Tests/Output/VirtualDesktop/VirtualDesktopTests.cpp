#include "Output/VirtualDesktop/VirtualDesktop.h"

#include "Output/Driver/MasterDriverInterface.h"

#include "Platform/Log.h"

#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace
{

KeyboardTask down(quint16 key, TaskType type = TaskType::Keystroke) { return {type, key, 0}; }
KeyboardTask up(quint16 key, TaskType type = TaskType::Keystroke) { return {type, key, 1}; }

CorvaneTask list(std::initializer_list<VirtualDesktopTask> tasks)
{
    CorvaneTask result;
    for (const VirtualDesktopTask &task : tasks) {
        if (const auto *delay = std::get_if<DelayTask>(&task))
            result.addDelay(delay->delayInMilliseconds);
        else if (const auto *keystrokesDelay = std::get_if<KeystrokesDelayTask>(&task))
            result.addKeystrokesDelay(keystrokesDelay->delayInMilliseconds);
        else
            result.addDesktopTask(task);
    }
    return result;
}

/// Has its tasks performed one by one, since a move by nothing comes first.
CorvaneTask mixedList(std::initializer_list<VirtualDesktopTask> tasks)
{
    CorvaneTask result = list({RelativePointerTask{}});
    for (const VirtualDesktopTask &task : tasks)
        result.addDesktopTask(task);
    return result;
}

struct VirtualDesktopTest : testing::Test {
    VirtualDesktop &desktop = VirtualDesktop::sharedVirtualDesktop();
    MasterDriverInterface &driver = MasterDriverInterface::sharedInterface();

    void SetUp() override
    {
        testMachine().settle();
        driver.startVirtualNubs();
    }

    void perform(const CorvaneTask &taskList)
    {
        const auto transaction = desktop.openTaskTransaction();
        transaction->taskLists.push_back(taskList);
        desktop.closeTaskTransaction(transaction);
    }
    QStringList eventsAfter(double seconds)
    {
        testMachine().advance(seconds);
        return testMachine().desktop().takeEvents();
    }
};

TEST_F(VirtualDesktopTest, SendsTransactionsInTheOrderInWhichTheyWereOpened)
{
    for (int round = 0; round < 3; ++round) { // the later ones reuse the transactions
        const auto first = desktop.openTaskTransaction();
        const auto second = desktop.openTaskTransaction();
        second->taskLists = {list({down(2)}), list({up(2)})};
        first->taskLists = {list({down(1), up(1)})};
        desktop.closeTaskTransaction(second);
        EXPECT_THAT(eventsAfter(0), IsEmpty());
        desktop.closeTaskTransaction(first);
        EXPECT_THAT(eventsAfter(0), ElementsAre("0.000 key 0x01 down", "0.000 key 0x01 up",
                                                "0.000 key 0x02 down", "0.000 key 0x02 up"));
    }

    LogCapture log;
    const auto open = desktop.openTaskTransaction();
    open->taskLists = {list({down(4)})};
    const auto waiting = desktop.openTaskTransaction();
    waiting->taskLists = {list({down(3)})};
    desktop.closeTaskTransaction(waiting);
    desktop.closeTaskTransaction(waiting);
    desktop.flushPendingTransactions();
    desktop.closeTaskTransaction(waiting);
    EXPECT_THAT(log.messages(), SizeIs(2));
    EXPECT_THAT(eventsAfter(0), ElementsAre("0.000 key 0x04 down", "0.000 key 0x03 down"));
}

TEST_F(VirtualDesktopTest, PausesWithoutHoldingUpTheEngine)
{
    perform(mixedList({down(1), DelayTask{2000}, MouseButtonTask{0, 0}, up(1)}));
    perform(
        list({KeystrokesDelayTask{100}, down(2), up(2), DelayTask{50}, down(0xE9, TaskType::ConsumerKey)}));
    EXPECT_THAT(eventsAfter(3), ElementsAre("0.000 moved by 0,0", "0.000 key 0x01 down",
                                            "2.000 button 0 down", "2.000 key 0x01 up", "2.000 key 0x02 down",
                                            "2.100 key 0x02 up", "2.250 consumer key 0xE9 down"));
}

TEST_F(VirtualDesktopTest, AFewKeysGoOutAtOnceButOvertakeNothing)
{
    const auto tap = [](quint16 key) { return list({KeystrokesDelayTask{0}, down(key), up(key)}); };
    const auto eventsAtOnce = [] { return testMachine().desktop().takeEvents(); }; // the thread had no turn
    perform(tap(1));
    EXPECT_THAT(eventsAtOnce(), ElementsAre("0.000 key 0x01 down", "0.000 key 0x01 up"));

    CorvaneTask text;
    for (quint16 key = 0; key < 20; ++key)
        text.addDesktopTask(KeyboardTask{TaskType::Key, 1, quint16(key % 2)});
    for (const CorvaneTask &slow : {text, list({KeystrokesDelayTask{0}, down(1), DelayTask{100}, up(1)}),
                                    list({KeystrokesDelayTask{100}, down(1), up(1)}), list({down(1), up(1)}),
                                    mixedList({down(1), up(1)})}) {
        perform(slow);
        perform(tap(2));
        EXPECT_THAT(eventsAtOnce(), IsEmpty()) << qPrintable(slow.description());
        EXPECT_TRUE(eventsAfter(1).last().endsWith("key 0x02 up"));
    }

    perform(list({KeystrokesDelayTask{0}, DelayTask{1000}, down(1)}));
    eventsAfter(0.5); // nothing is queued now, but a list is under way
    perform(tap(2));
    EXPECT_THAT(eventsAfter(1),
                ElementsAre("6.000 key 0x01 down", "6.000 key 0x02 down", "6.000 key 0x02 up"));

    desktop.resetVirtualKeyboards();
    perform(list({KeystrokesDelayTask{0}, down(3)}));
    EXPECT_THAT(eventsAfter(0), ElementsAre("6.500 key 0x01 up", "6.500 key 0x03 down"));
}

TEST_F(VirtualDesktopTest, DoesNotOutrunTheReaders)
{
    testMachine().desktop().secondsPerKey = 0.01;
    perform(list({KeystrokesDelayTask{0}, down(1), up(1)}));
    EXPECT_EQ(testMachine().clock().uptime(), 0) << "the engine does not wait";
    perform(mixedList({down(2), up(2)}));
    EXPECT_THAT(eventsAfter(1), ElementsAre("0.000 key 0x01 down", "0.010 key 0x01 up", "0.010 moved by 0,0",
                                            "0.020 key 0x02 down", "0.030 key 0x02 up"));
}

TEST_F(VirtualDesktopTest, AFullResetDropsWhatWaitsAndReleasesWhatIsHeld)
{
    perform(mixedList({down(0x38), down(1), MouseButtonTask{0, 1}, DelayTask{1000}, down(2)}));
    perform(list({down(3)}));
    eventsAfter(0.5);
    desktop.resetVirtualSourcesAndFlushPendingTransactions();
    EXPECT_THAT(eventsAfter(2),
                ElementsAre("1.000 key 0x02 down 0x20002", "1.000 key 0x01 up 0x20002",
                            "1.000 key 0x02 up 0x20002", "1.000 key 0x38 up", "1.000 button 1 up"));
}

TEST_F(VirtualDesktopTest, StoppingTheDriverCutsRecordsShort)
{
    const CorvaneTask text = list({down(1), DelayTask{1000}, up(1), down(2)});
    for (const auto &stop :
         {&MasterDriverInterface::stopVirtualNubs, &MasterDriverInterface::resetCorvaneMasterDriver,
          &MasterDriverInterface::close}) {
        driver.startVirtualNubs();
        perform(text);
        EXPECT_THAT(eventsAfter(0.5), SizeIs(1));
        std::invoke(stop, driver);
        const QStringList released = eventsAfter(5);
        EXPECT_THAT(released, SizeIs(1));
        EXPECT_TRUE(released.join("").endsWith("key 0x01 up"));
    }
    driver.stopVirtualNubs();
    perform(text);
    EXPECT_THAT(eventsAfter(5), IsEmpty());
}

TEST_F(VirtualDesktopTest, TwoHoldersOfAKeyDoNotFightWhicheverWayTheirListsGo)
{
    using MakeList = CorvaneTask (*)(std::initializer_list<VirtualDesktopTask>);
    for (const MakeList make : {&list, &mixedList}) {
        const auto performFor = [&](quint64 holder, std::initializer_list<VirtualDesktopTask> tasks) {
            CorvaneTask taskList = make(tasks);
            taskList.setHolder(holder);
            perform(taskList);
            return eventsAfter(0).filter("key").replaceInStrings("0.000 key ", "");
        };
        constexpr TaskType typed = TaskType::Key;
        EXPECT_THAT(performFor(1, {down(1)}), ElementsAre("0x01 down"));
        EXPECT_THAT(performFor(2, {down(1)}), IsEmpty());
        EXPECT_THAT(performFor(2, {up(1)}), IsEmpty());
        EXPECT_THAT(performFor(1, {up(1)}), ElementsAre("0x01 up"));

        EXPECT_THAT(performFor(1, {down(1, typed)}), ElementsAre("0x01 down"));
        EXPECT_THAT(performFor(2, {down(1, typed), up(1, typed)}), ElementsAre("0x01 up", "0x01 down"));
        EXPECT_THAT(performFor(1, {up(1, typed)}), ElementsAre("0x01 up"));
    }
}

TEST_F(VirtualDesktopTest, ALongTextStopsAtAFullResetAndGoesOnAfterOneOfTheKeyboard)
{
    CorvaneTask text;
    text.setText({QString(1000, 'a'), 100});
    perform(text);
    EXPECT_THAT(eventsAfter(0.95), SizeIs(20));
    desktop.resetVirtualKeyboards();
    EXPECT_THAT(eventsAfter(1), SizeIs(20));
    desktop.resetVirtualSourcesAndFlushPendingTransactions();
    EXPECT_THAT(eventsAfter(1), IsEmpty());
}

TEST_F(VirtualDesktopTest, RepeatsTheKeyThatStaysPressed)
{
    perform(mixedList({down(0x38), down(1)}));
    EXPECT_THAT(eventsAfter(0.75),
                ElementsAre("0.000 moved by 0,0", "0.000 key 0x38 down 0x20002",
                            "0.000 key 0x01 down 0x20002", "0.500 key 0x01 repeat 0x20002",
                            "0.600 key 0x01 repeat 0x20002", "0.700 key 0x01 repeat 0x20002"));
    perform(mixedList({up(0x38)}));
    EXPECT_THAT(eventsAfter(1), ElementsAre("0.750 moved by 0,0", "0.750 key 0x38 up"));
}

TEST_F(VirtualDesktopTest, KeepsTheModifiersOfTypedTextToItself)
{
    perform(mixedList({down(0x38, TaskType::Key), down(0x3C, TaskType::Key), up(0x38, TaskType::Key),
                       down(0x37), down(1, TaskType::JISKeystroke), down(2, TaskType::Key)}));
    EXPECT_THAT(eventsAfter(0), ElementsAre("0.000 moved by 0,0", "0.000 key 0x38 down 0x20002",
                                            "0.000 key 0x3C down 0x20006", "0.000 key 0x38 up 0x20004",
                                            "0.000 key 0x37 down 0x100008", "0.000 key 0x01 down 0x100008",
                                            "0.000 key 0x02 down 0x20004"));
}

TEST_F(VirtualDesktopTest, MovesThePointer)
{
    auto &screen = testMachine().desktop();
    screen.position = QPointF(100, 50);
    screen.windows = {{"Front", QRectF(10, 20, 300, 200)}, {"Other", QRectF(500, 500, 10, 10)}};
    screen.focusedTitle = "Front";
    const struct {
        VirtualDesktopTask task;
        const char *event;
    } cases[] = {
        {RelativePointerTask{-200, 10}, "moved by -200,10"},
        {AbsolutePointerTask{10, 10, 10, 20, 10, 20}, "moved to 0,0"},
        {AbsolutePointerTask{20, 20, 10, 20, 10, 20}, "moved to 1920,1080"},
        {AbsolutePointerTask{20, 7, 10, 20, 5, 5}, "moved to 1920,7"},
        {WindowPointerTask{1, 2, WindowPointerTask::TopLeft}, "moved to 11,22"},
        {WindowPointerTask{1, 2, WindowPointerTask::BottomLeft}, "moved to 11,222"},
        {WindowPointerTask{-1, -2, WindowPointerTask::BottomRight}, "moved to 309,218"},
        {WindowPointerTask{-1, 2, WindowPointerTask::TopRight}, "moved to 309,22"},
        {WindowPointerTask{0, 0, WindowPointerTask::TopLeft, "Other"}, "moved to 500,500"},
        {WindowPointerTask{0, 0, WindowPointerTask::TopLeft, "other"}, nullptr},
        {MouseButtonTask{0, 1}, "button 1 down"},
        {AbsolutePointerTask{7, 8}, "dragged with 1 to 7,8"},
        {ScrollWheelTask{0, 0, 0}, nullptr},
        {ScrollWheelTask{-3, 2, 1}, "scroll -3 2 1"},
    };
    for (const auto &each : cases) {
        perform(list({each.task}));
        EXPECT_EQ(eventsAfter(0), each.event ? QStringList("0.000 " + QString(each.event)) : QStringList());
    }

    screen.position.reset();
    perform(list({MouseButtonTask{1, 1}, RelativePointerTask{5, -5}}));
    EXPECT_THAT(eventsAfter(0), ElementsAre("0.000 button 1 up", "0.000 moved by 5,-5"));
}

} // namespace

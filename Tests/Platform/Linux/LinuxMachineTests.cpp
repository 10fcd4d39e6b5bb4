#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Timer.h"

#include <QCoreApplication>

#include <gmock/gmock.h>

#include <csignal>
#include <thread>

using namespace Platform;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::Gt;
using testing::Lt;

namespace
{

class LinuxMachineTest : public testing::Test
{
protected:
    int argc = 1;
    char name[5] = "test";
    char *argv[2] = {name, nullptr};
    QCoreApplication application{argc, argv};
    LinuxMachine machine;
    MainLoop &loop = machine.mainLoop();
    std::vector<std::string> calls;
};

TEST_F(LinuxMachineTest, TimersFireInOrderNeverEarlyAndOnTheMillisecond)
{
    Timer first, second, repeating;
    std::vector<double> lateness;
    const Moment begin = now();
    second.startOnce(begin + 0.02, [&] { calls.push_back("second"); });
    first.startOnce(begin + 0.01, [&] { calls.push_back("first"); });
    repeating.start(begin + 0.03, 0.005, [&] {
        lateness.push_back(now() - (repeating.fireDate() - 0.005));
        if (lateness.size() == 40)
            loop.stop(7);
    });
    EXPECT_EQ(loop.run(), 7);
    EXPECT_THAT(calls, ElementsAre("first", "second"));
    EXPECT_THAT(lateness, Each(Gt(-1e-5)));
    EXPECT_THAT(lateness, Contains(Lt(0.002))); // a busy computer may delay some, but not all
}

TEST_F(LinuxMachineTest, RunsQueuedCallsOfAllThreadsAsTurns)
{
    quint64 turn = 0;
    loop.callLater([&] {
        turn = loop.turn();
        loop.callAfterTurn([&] { calls.push_back("after turn"); });
        calls.push_back("call");
    });
    loop.callLater([&] {
        EXPECT_NE(loop.turn(), turn);
        calls.push_back("next call");
    });
    std::thread other([&] {
        loop.callLater([&] { calls.push_back("call of a thread"); });
        loop.stop(); // before the loop runs
    });
    other.join();
    EXPECT_EQ(loop.run(), 0);
    EXPECT_THAT(calls, ElementsAre("call", "after turn", "next call", "call of a thread"));
}

TEST_F(LinuxMachineTest, AnEventOfTheToolkitIsATurn)
{
    quint64 turn = 0;
    QObject receiver;
    QObject::connect(&receiver, &QObject::objectNameChanged, [&] {
        turn = loop.turn();
        loop.callAfterTurn([&] { loop.stop(); });
    });
    QMetaObject::invokeMethod(
        &receiver, [&] { receiver.setObjectName("changed"); }, Qt::QueuedConnection);
    EXPECT_EQ(loop.run(), 0);
    EXPECT_GT(loop.turn(), turn);
}

/// A terminal that is closed sends HUP twice, and a logout more.
TEST_F(LinuxMachineTest, NoSignalOfALogoutCutsTheEndShort)
{
    loop.callLater([] {
        for (const int signal : {SIGHUP, SIGHUP, SIGTERM})
            ::raise(signal);
    });
    EXPECT_EQ(loop.run(), 0);
    ::raise(SIGHUP); // while work is being saved
    ::raise(SIGINT);
}

TEST_F(LinuxMachineTest, OutlivesItsTerminalWhereTheCallerWantsThat)
{
    for (const int signal : {SIGHUP, SIGINT}) // as nohup and "&" do
        ::signal(signal, SIG_IGN);
    loop.callLater([] { ::raise(SIGHUP); });
    Timer later;
    later.startOnce(now() + 0.05, [&] {
        calls.push_back("later");
        ::raise(SIGINT);
    });
    EXPECT_EQ(loop.run(), 0);
    EXPECT_THAT(calls, ElementsAre("later"));
}

} // namespace

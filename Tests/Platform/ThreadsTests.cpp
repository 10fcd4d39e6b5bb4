#include "Platform/Linux/LinuxMachine.h"
#include "Platform/ReadInTime.h"
#include "Platform/Timer.h"

#include "Support/TestMachine.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <thread>

using namespace Platform;

TEST(Threads, RunOnTheSimulatedClockInAFixedOrder)
{
    QStringList log;
    const auto note = [&](const char *text) {
        log += QString("%1 %2").arg(double(testMachine().clock().uptime()) / 1e9).arg(text);
    };
    Signal signal;
    testMachine().threads().start("first", [&] {
        while (true)
            note(signal.wait(2) ? "signal" : "no signal");
    });
    testMachine().threads().start("second", [&] {
        for (int i = 0; i < 2; ++i) {
            testMachine().clock().sleep(1);
            note("slept");
        }
    });
    Timer timer;
    timer.startOnce(now() + 1, [&] {
        note("timer");
        signal.raise();
        signal.raise();
    });

    EXPECT_TRUE(log.isEmpty());
    testMachine().advance(3.5);
    EXPECT_EQ(log, (QStringList{"1 timer", "1 signal", "1 slept", "2 slept", "3 no signal"}));
}

TEST(Threads, OfThisMachineStayInTheirWaitWhenItEnds)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    std::atomic<int> turns = 0;
    std::atomic<bool> isAfterTheEnd = false;
    const auto deviceAnswers = std::make_shared<std::atomic<bool>>(false);
    Signal asked;
    Signal answered;
    {
        LinuxMachine machine;
        machine.threads().start("Thread with a very long name", [&] {
            while (true) {
                asked.wait();
                if (isAfterTheEnd)
                    std::abort();
                ++turns;
                answered.raise();
            }
        });
        machine.threads().start("Sleeper", [&] {
            machine.clock().sleep(0.05);
            machine.clock().sleep(1000);
        });
        machine.threads().start("Device", [&machine, deviceAnswers] {
            machine.threads().callOutside([deviceAnswers] { deviceAnswers->wait(false); });
            std::abort();
        });
        for (int i = 0; i < 100; ++i) {
            asked.raise();
            ASSERT_TRUE(answered.wait(10));
        }
        EXPECT_FALSE(answered.wait(0.01));
    }
    isAfterTheEnd = true;
    EXPECT_EQ(turns, 100);
    *deviceAnswers = true; // nobody is there any more to hear it
    deviceAnswers->notify_all();
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
}

/// The kernel can't end them while such a file hangs, and others wait for our locks and pipes.
TEST(Threads, ThatReadOtherFilesHaveNoneOfOursOpen)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    LinuxMachine machine;
    const QTemporaryDir folder;
    const int ours = ::open(qPrintable(folder.filePath("lock")), O_RDWR | O_CREAT, 0600);
    struct flock lock {
    };
    lock.l_type = F_WRLCK;
    ASSERT_EQ(::fcntl(ours, F_SETLK, &lock), 0);

    const auto isOpen = [ours] { return ::fcntl(ours, F_GETFD) >= 0; };
    EXPECT_FALSE(readInTime(isOpen, true));
    const auto takesSignals = [] {
        sigset_t blocked;
        ::pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
        return !::sigismember(&blocked, SIGTERM);
    };
    EXPECT_FALSE(readInTime(takesSignals, true)) << "its handler writes to a pipe of ours";
    bool isOpenInThread = true;
    machine.threads().read("Reader", [&]() -> Threads::Call {
        return [&, isOpenThere = isOpen()] {
            isOpenInThread = isOpenThere;
            machine.mainLoop().stop();
        };
    });
    machine.mainLoop().run();
    EXPECT_FALSE(isOpenInThread);

    const pid_t other = ::fork();
    if (other == 0)
        ::_exit(::fcntl(ours, F_SETLK, &lock) == 0);
    int hasTakenLock = 1;
    ::waitpid(other, &hasTakenLock, 0);
    EXPECT_EQ(hasTakenLock, 0);
    ::close(ours);
}

TEST(Threads, OfASimulatedMachineInRealTimeMayBeBusyWhenItEnds)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    LinuxMachine machine;
    SimulatedMachine simulated(machine.clock(), machine.mainLoop());
    simulated.threads().start("Typist", [&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        while (true)
            simulated.clock().sleep(0.001);
    });
}

TEST(Threads, ThatReadAFileThatHangsDoNotHoldUpTheEnd)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    const QTemporaryDir folder;
    const QByteArray pipe = QFile::encodeName(folder.filePath("pipe"));
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    bool hasRead = false;
    {
        LinuxMachine machine;
        machine.threads().read("Quick", [&]() -> Threads::Call {
            return [&] {
                hasRead = true;
                machine.mainLoop().stop();
            };
        });
        machine.mainLoop().run();
        machine.threads().read("Stuck", [pipe]() -> Threads::Call {
            ::close(::open(pipe.constData(), O_RDONLY));
            return [] { std::abort(); };
        });
    }
    EXPECT_TRUE(hasRead);
    ::close(::open(pipe.constData(), O_WRONLY)); // now it comes back
}

#include "Basics/LogManager.h"

#include "Platform/ChildProcess.h"
#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Platform/Preferences.h"
#include "Support/TestMachine.h"

#include <QDir>
#include <QRegularExpression>

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include <unistd.h>

using namespace Platform;

namespace
{

constexpr double day = 86400;

class LogManagerTest : public testing::Test
{
protected:
    ~LogManagerTest() override
    {
        ::dup2(standardError, STDERR_FILENO);
        ::close(standardError);
    }

    static QDir folder() { return LogManager::logFolder(); }

    static void write(const QString &name, const QByteArray &content)
    {
        QFile file(folder().filePath(name));
        ASSERT_TRUE(QDir().mkpath(folder().path()) && file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    static QByteArray read(const QString &name)
    {
        QFile file(folder().filePath(name));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << name.toStdString();
        return file.readAll();
    }

    static QStringList files() { return folder().entryList(QDir::Files, QDir::Name); }

    /// Archives are compressed by another program, in its own time.
    static void waitForCompression()
    {
        const auto isUnderWay = [] { return !folder().entryList({"*.log.1"}).isEmpty(); };
        for (int i = 0; i < 1000 && isUnderWay(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_FALSE(isUnderWay());
    }

    static QByteArray decompressed(const QString &name)
    {
        const auto result = runProcess("/usr/bin/gzip", {"-dc", folder().filePath(name)}, 10);
        EXPECT_TRUE(result && result->exitCode == 0) << name.toStdString();
        return result ? result->output : QByteArray();
    }

    const int standardError = ::dup(STDERR_FILENO);
};

} // namespace

TEST_F(LogManagerTest, keepsThreeArchivesAndLosesNoLineOfAnyThread)
{
    LogManager::sharedManager().setLogFile("Gantrix");

    constexpr int threadCount = 4;
    std::atomic<bool> isOver = false;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < threadCount; ++thread) {
        threads.emplace_back([&isOver, thread] {
            for (int line = 0; !isOver; ++line) {
                logLine(formatted("thread %d line %d", thread, line));
                std::this_thread::sleep_for(std::chrono::microseconds(100));
            }
        });
    }
    for (int rotation = 0; rotation < 5; ++rotation) {
        testMachine().advance(day + 5);
        waitForCompression();
    }
    isOver = true;
    for (std::thread &thread : threads)
        thread.join();

    EXPECT_THAT(files(), testing::ElementsAre("Gantrix.log", "Gantrix.log.1.gz", "Gantrix.log.2.gz",
                                              "Gantrix.log.3.gz"));
    const QByteArray logs[] = {decompressed("Gantrix.log.3.gz"), decompressed("Gantrix.log.2.gz"),
                               decompressed("Gantrix.log.1.gz"), read("Gantrix.log")};
    const QRegularExpression first(
        R"(^[-0-9]+ [:0-9]+ [-+0-9]+ \[LogManager.cpp:\d+\] Log file opened \(4\..*\)$)");
    const QRegularExpression other(
        R"(^[-0-9]+ [:0-9]+ [-+0-9]+ \[LogManagerTests.cpp:\d+\] thread (\d) line (\d+)$)");
    std::vector<int> next(threadCount, -1);
    for (const QByteArray &log : logs) {
        QStringList lines = QString::fromUtf8(log).split('\n');
        EXPECT_TRUE(first.match(lines.takeFirst()).hasMatch());
        EXPECT_EQ(lines.takeLast(), "");
        for (const QString &line : std::as_const(lines)) {
            const auto match = other.match(line);
            ASSERT_TRUE(match.hasMatch()) << line.toStdString();
            int &expected = next[match.captured(1).toUInt()];
            const int number = match.captured(2).toInt();
            ASSERT_TRUE(expected < 0 || number == expected) << line.toStdString();
            expected = number + 1;
        }
    }
    EXPECT_THAT(next, testing::Each(testing::Gt(0)));
}

TEST_F(LogManagerTest, startsANewLogWhenTheOldOneIsADayOld)
{
    const struct {
        double age;
        QByteArray start;
        bool isNew;
    } cases[] = {
        {day - 1, {}, false},
        {day, {}, true},
        {0, "made by something else\n", true},
    };
    for (const auto &[age, start, isNew] : cases) {
        LogManager::sharedManager().setLogFile("Old");
        write("Old.log", start);
        if (start.isEmpty())
            LogManager::sharedManager().setLogFile("Old");
        testMachine().setWallClock(now() + age);
        LogManager::sharedManager().setLogFile("Old");
        EXPECT_EQ(read("Old.log").count("Log file opened"), isNew ? 1 : 2) << age;
        waitForCompression();
    }
}

TEST_F(LogManagerTest, clearsAwayWhatOtherVersionsLeft)
{
    for (const char *name :
         {"Old.log", "Old.log.1.gz", "Old.log.2", "Old.log.3.gz", "Old.log.7", "Old.log.10.gz", "Old.log.11"})
        write(name, name);
    LogManager::sharedManager().setLogFile("Old");
    waitForCompression();
    EXPECT_THAT(files(),
                testing::ElementsAre("Old.log", "Old.log.1.gz", "Old.log.11", "Old.log.2.gz", "Old.log.3"));
    EXPECT_EQ(decompressed("Old.log.1.gz"), "Old.log");
    EXPECT_EQ(read("Old.log.2.gz"), "Old.log.1.gz");
    EXPECT_EQ(read("Old.log.3"), "Old.log.2");
}

TEST_F(LogManagerTest, leavesStandardErrorToTheUserWhoWantsIt)
{
    UserDefaults::start("com.halvex.Gantrix", {"-UseStderr", "YES"});
    LogManager::sharedManager().setLogFile("Gantrix");
    EXPECT_FALSE(QFileInfo::exists(LogManager::logFolder()));
}

TEST_F(LogManagerTest, doesWithoutALogWhereAFileIsInTheWay)
{
    ASSERT_TRUE(QDir().mkpath(QFileInfo(LogManager::logFolder()).path()));
    QFile file(LogManager::logFolder());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    LogManager::sharedManager().setLogFile("Gantrix");
    testMachine().advance(3 * day);
    EXPECT_EQ(file.size(), 0);
}

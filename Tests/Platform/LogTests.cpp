#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Support/TestMachine.h"

#include <QFile>

#include <gmock/gmock.h>

#include <unistd.h>

using namespace Platform;

namespace
{

/// Standard error goes to a file during the test.
class Log : public testing::Test
{
protected:
    Log() { EXPECT_TRUE(sendLogTo(path, "start")); }
    ~Log() override
    {
        ::dup2(standardError, STDERR_FILENO);
        ::close(standardError);
    }

    QStringList lines() const
    {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
    }

    const int standardError = ::dup(STDERR_FILENO);
    const QString path = Folders::users() + "/log";
};

} // namespace

TEST_F(Log, writesTimePlaceAndMessage)
{
    logLine("Köln %@");
    const int line = __LINE__ - 1;
    EXPECT_TRUE(lines().last().endsWith(formatted(" [LogTests.cpp:%d] Köln %%@", line)))
        << lines().last().toStdString();
    EXPECT_EQ(momentOfLogLine(lines().last().toUtf8()), now());
}

TEST_F(Log, leavesTheUsersFolderOut)
{
    logFailed("file", "open " + Folders::home().toUpper() + "/x");
    EXPECT_TRUE(lines().last().endsWith("file failed with open " + Folders::users() + "/USER/x"));
}

TEST_F(Log, staysWhereItIsWhenAFileCannotBeOpened)
{
    EXPECT_FALSE(sendLogTo(path + "/no folder", "lost"));
    logLine("still here");
    EXPECT_TRUE(lines().last().endsWith("still here"));
    EXPECT_TRUE(lines().filter("lost").isEmpty());
}

TEST(LogLines, tellTheirTime)
{
    const auto hour = [](const char *line) { return momentOfLogLine(line).value_or(-1) / 3600; };
    EXPECT_EQ(hour("2001-01-01 01:00:00 +0000 [a.cpp:1] x"), 1);
    EXPECT_EQ(hour("2001-01-01 01:00:00 -0230"), 3.5);
    EXPECT_FALSE(momentOfLogLine("qt.core: 2001-01-01"));
    EXPECT_FALSE(momentOfLogLine(""));
}

TEST(LogLines, sayWhatFailed)
{
    LogCapture outer;
    {
        LogCapture capture;
        EXPECT_FALSE(logFailed("name.length"));
        EXPECT_FALSE(logTrue("row == -1", "3"));
        EXPECT_FALSE(logNil("value"));
        EXPECT_FALSE(logNotA("value", "text", "7"));
        EXPECT_FALSE(logNoResponse("value", "count"));
        EXPECT_FALSE(logNotConforming("value", "Source"));
        EXPECT_THAT(capture.messages(),
                    testing::ElementsAre("name.length failed", "row == -1 true with 3", "value is nil",
                                         "value is not a text with 7", "value does not respond to count",
                                         "value does not conform to Source"));
    }
    logLine("after");
    EXPECT_EQ(outer.messages(), QStringList("after"));
}

#include "Platform/ChildProcess.h"

#include "Platform/Folders.h"

#include <QElapsedTimer>

#include <gtest/gtest.h>

using namespace Platform;

TEST(ChildProcess, RunsToItsEndOrIsStopped)
{
    const std::optional<ProcessResult> result =
        runProcess("/bin/sh", {"-c", "echo \"$1\"; exit 3", "sh", "$HOME *"}, 10);
    ASSERT_TRUE(result);
    EXPECT_EQ(result->exitCode, 3);
    EXPECT_EQ(result->output, "$HOME *\n");

    EXPECT_FALSE(runProcess("/absent", {}, 10));
    EXPECT_FALSE(runProcess("/bin/sh", {"-c", "kill -SEGV $$"}, 10));
    QElapsedTimer timer;
    timer.start();
    EXPECT_FALSE(runProcess("/bin/sleep", {"30"}, 0.1));
    EXPECT_LT(timer.elapsed(), 10'000);
}

TEST(ChildProcess, StartsOnlyPrograms)
{
    EXPECT_TRUE(startDetached("/bin/true", {}));
    EXPECT_FALSE(startDetached("/absent", {}));
    EXPECT_TRUE(isExecutableFile("/bin/true"));
    EXPECT_FALSE(isExecutableFile("/bin"));
    EXPECT_FALSE(isExecutableFile("/etc/passwd"));
}

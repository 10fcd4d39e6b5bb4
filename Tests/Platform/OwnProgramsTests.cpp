#include "Platform/Folders.h"
#include "Platform/OwnPrograms.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

using namespace Platform;

/// A file of a running program can be read but not written, also by root: like all files of a disk that has
/// become read-only.
TEST(OwnPrograms, FindEachOtherAlsoWhereNothingCanBeWritten)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    const QTemporaryDir folder;
    Folders::setRoot(folder.path());
    ASSERT_TRUE(QDir().mkpath(Folders::home()));
    for (const bool isReadOnly : {false, true}) {
        int changes = 0;
        const OwnPrograms::Watch watch([&] { ++changes; });
        QProcess program;
        if (isReadOnly) {
            const QString path = Folders::running() + "/editor";
            QFile::remove(path);
            ASSERT_TRUE(QFile::copy("/bin/sleep", path));
            program.start(path, {"100"});
            ASSERT_TRUE(program.waitForStarted());
        }
        const auto waitFor = [&](size_t count) {
            const int before = changes;
            while (changes == before || OwnPrograms::others().size() != count)
                QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        };
        QCoreApplication::processEvents();

        const pid_t other = ::fork();
        if (other == 0) {
            OwnPrograms::announce("editor");
            ::pause();
        }
        waitFor(1);
        EXPECT_EQ(OwnPrograms::others()[other], "editor");
        EXPECT_FALSE(OwnPrograms::announce("editor"));
        ::kill(other, SIGKILL);
        waitFor(0);
        ::waitpid(other, nullptr, 0);

        EXPECT_TRUE(OwnPrograms::announce("editor"));
        OwnPrograms::withdraw();
        program.kill();
        program.waitForFinished();
    }
}

#include "Platform/Folders.h"
#include "Platform/OwnPrograms.h"
#include "Platform/TemporaryRoot.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>

#include <gtest/gtest.h>

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

using namespace Platform;

TEST(OwnPrograms, FindEachOtherAlsoWhereNothingCanBeWritten)
{
    int argc = 0;
    const QCoreApplication application(argc, nullptr);
    const TemporaryRoot root;
    enum Disk { Writable, ReadOnly, ReadOnlyFromTheStart };
    for (const Disk disk : {Writable, ReadOnly, ReadOnlyFromTheStart}) {
        QProcess program;
        if (disk == ReadOnly) {
            // The file of a running program can be read but not written, also by root.
            const QString path = Folders::running() + "/editor";
            QFile::remove(path);
            ASSERT_TRUE(QFile::copy("/bin/sleep", path));
            program.start(path, {"100"});
            ASSERT_TRUE(program.waitForStarted());
        } else if (disk == ReadOnlyFromTheStart) {
            ASSERT_TRUE(QDir(Folders::running()).removeRecursively());
            ASSERT_TRUE(QFile::link("/proc/version", Folders::running()));
        }
        int changes = 0;
        const OwnPrograms::Watch watch([&] { ++changes; });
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

#include "Platform/Preferences.h"

#include "Platform/Log.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Support/FullDisk.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <gtest/gtest.h>

#include <thread>

using namespace Platform;

class Preferences : public testing::Test
{
protected:
    void TearDown() override { QDir(QFileInfo(path).path()).removeRecursively(); }

    QVariant stored() const { return readPropertyListFile(path).value; }

    PreferenceDomain domain{"com.example.program"};
    PreferenceDomain other{"com.example.program"};
    const QString path = domain.path();
};

TEST_F(Preferences, KeepTheKeysOfOthers)
{
    domain.setValue("ours", 1);
    domain.setValue("gone", true);
    EXPECT_TRUE(domain.synchronize());
    other.setValue("theirs", 2);
    EXPECT_EQ(other.value("ours"), QVariant()) << "as of the last synchronize";
    EXPECT_TRUE(other.synchronize());
    EXPECT_EQ(other.value("ours"), 1);

    domain.setValue("gone", QVariant());
    EXPECT_TRUE(domain.synchronize());
    EXPECT_EQ(domain.value("theirs"), 2);
    EXPECT_EQ(stored(), (QVariantMap{{"ours", 1}, {"theirs", 2}}));
}

TEST_F(Preferences, KeepTheOldFileAndSayWhyWhenTheDiskIsFull)
{
    domain.setValue("a", 1);
    ASSERT_TRUE(domain.synchronize());
    domain.setValue("a", 2);
    LogCapture log;
    {
        const FullDisk fullDisk;
        EXPECT_FALSE(domain.synchronize());
    }
    EXPECT_EQ(domain.problem(), path + ": File too large");
    EXPECT_EQ(stored(), (QVariantMap{{"a", 1}}));
    EXPECT_TRUE(domain.synchronize());
    EXPECT_EQ(stored(), (QVariantMap{{"a", 2}}));
}

TEST_F(Preferences, TakeWritersOneAfterTheOther)
{
    const auto write = [](int writer) {
        PreferenceDomain store("com.example.program");
        for (int i = 0; i < 20; ++i) {
            store.setValue(QString("%1 %2").arg(writer).arg(i), i);
            EXPECT_TRUE(store.synchronize());
        }
    };
    std::thread first(write, 1);
    std::thread second(write, 2);
    first.join();
    second.join();
    EXPECT_EQ(stored().toMap().size(), 40);
}

TEST_F(Preferences, SurviveADamagedFile)
{
    const LogCapture log;
    domain.setValue("key", "value");
    EXPECT_TRUE(domain.synchronize());
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("nonsense");
    file.close();

    EXPECT_TRUE(domain.synchronize());
    EXPECT_EQ(domain.value("key"), "value");
    EXPECT_EQ(log.messages().size(), 1);

    domain.setValue("new", 1);
    EXPECT_TRUE(domain.synchronize());
    EXPECT_EQ(stored(), (QVariantMap{{"key", "value"}, {"new", 1}}));
    QFile aside(path + ".damaged");
    ASSERT_TRUE(aside.open(QFile::ReadOnly));
    EXPECT_EQ(aside.readAll(), "nonsense");
}

TEST_F(Preferences, LeaveAFileThatCannotBeReadAsItIs)
{
    const LogCapture log;
    ASSERT_TRUE(QDir().mkpath(path));
    domain.setValue("key", 1);
    EXPECT_FALSE(domain.synchronize());
    EXPECT_EQ(domain.problem(), path + ": it is no file");
    EXPECT_TRUE(QDir().rmdir(path)) << "it is still there";
    EXPECT_TRUE(domain.synchronize());
    EXPECT_EQ(stored(), (QVariantMap{{"key", 1}}));
}

TEST_F(Preferences, KeepChangesThatCouldNotBeWritten)
{
    const LogCapture log;
    const QString folder = QFileInfo(path).path();
    QDir().mkpath(QFileInfo(folder).path());
    QFile inTheWay(folder);
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    domain.setValue("key", 1);
    EXPECT_FALSE(domain.synchronize());
    EXPECT_EQ(domain.value("key"), 1);
    EXPECT_FALSE(log.messages().isEmpty());

    inTheWay.remove();
    EXPECT_TRUE(domain.synchronize());
    EXPECT_EQ(stored(), (QVariantMap{{"key", 1}}));
}

TEST_F(Preferences, ComeAfterTheCommandLine)
{
    domain.setValue("UseStderr", false);
    domain.setValue("Stored", true);
    domain.synchronize();
    UserDefaults::start("com.example.program", {"program", "-UseStderr", "YES", "-Alone", "-Last"});
    EXPECT_TRUE(UserDefaults::isOn("UseStderr"));
    EXPECT_TRUE(UserDefaults::isOn("Stored"));
    EXPECT_FALSE(UserDefaults::isOn("Alone"));
    EXPECT_EQ(UserDefaults::value("Last"), QVariant());
}

#include "Platform/Folders.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Platform/TemporaryRoot.h"

#include <QFile>
#include <QFileInfo>

#include <gtest/gtest.h>

#include <pwd.h>
#include <unistd.h>

using namespace Platform;

TEST(Folders, AnonymizeTheHomeFolderInAnyLetterCase)
{
    const QString root = Folders::users();
    EXPECT_EQ(Folders::anonymized(Folders::home().toUpper() + "/a, " + Folders::home() + "/b"),
              root + "/USER/a, " + root + "/USER/b");
    EXPECT_EQ(Folders::anonymized("/usr/bin"), "/usr/bin");

    Folders::setRoot("");
    qputenv("HOME", "/somewhere/else");
    EXPECT_EQ(Folders::anonymized("in /somewhere/else/a"), "in /home/USER/a");
    qputenv("HOME", "/");
    EXPECT_EQ(Folders::anonymized("/usr/bin"), "/usr/bin");
    Folders::setRoot(root);
}

TEST(Folders, HomeIsThatOfTheUserDatabaseWithoutTheVariable)
{
    const passwd *user = ::getpwuid(::geteuid());
    if (!user)
        GTEST_SKIP() << "the user database does not know us";
    const QString root = Folders::users();
    Folders::setRoot("");
    qunsetenv("HOME");
    EXPECT_EQ(Folders::home(), user->pw_dir);
    Folders::setRoot(root);
}

TEST(Folders, MakePrivateFolderOnlyBelowOneThatExists)
{
    const QString folder = Folders::users() + "/private";
    EXPECT_FALSE(Folders::makePrivateFolder(folder + "/inner"));
    EXPECT_TRUE(Folders::makePrivateFolder(folder));
    EXPECT_TRUE(Folders::makePrivateFolder(folder)) << "it is there already";
    EXPECT_FALSE(QFileInfo(folder).permissions() &
                 (QFile::ReadGroup | QFile::ExeGroup | QFile::ReadOther | QFile::ExeOther));

    QFile file(folder + "/file");
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    EXPECT_FALSE(Folders::makePrivateFolder(file.fileName()));
}

TEST(Folders, OfTheUserAreLeftAloneWhereNoTemporaryOneCanBeMade)
{
    qputenv("TMPDIR", "/proc");
    EXPECT_EXIT(TemporaryRoot(), testing::ExitedWithCode(1), "temporary folder: No such file");
}

TEST(Folders, AreTheDesktopsWhoseVariablesCountOnlyOnTheRealMachine)
{
    const QString root = Folders::users(), home = Folders::home();
    qputenv("HOME", home.toUtf8());
    qputenv("XDG_DATA_HOME", "/data/");
    qputenv("XDG_CONFIG_HOME", "/settings");
    qputenv("XDG_STATE_HOME", "not/absolute");
    EXPECT_EQ(Folders::data(), home + "/.local/share/Gantrix");
    EXPECT_EQ(Folders::settings(), home + "/.config/Gantrix");

    Folders::setRoot("");
    EXPECT_EQ(Folders::data(), "/data/Gantrix");
    EXPECT_EQ(Folders::settings(), "/settings/Gantrix");
    EXPECT_EQ(Folders::logs(), home + "/.local/state/Gantrix");
    EXPECT_EQ(Folders::settingsOfHost(), "/etc/xdg/Gantrix");
    Folders::setRoot(root);
}

TEST(Folders, StayInTheLibraryWhileOnlyThatHoldsAProgramming)
{
    const auto startAnew = [] { Folders::setRoot(Folders::users()); };
    const auto store = [](const QString &folder, const QString &name, const QVariant &value) {
        ASSERT_EQ(Folders::makePrivateFolders(folder), "");
        ASSERT_TRUE(writePropertyListFile(folder + '/' + name, value));
    };
    const QString newer = Folders::data(), older = Folders::olderData();
    store(Folders::userLibrary() + "/Preferences", "domain.plist", QVariantMap{{"Old", 1}});
    UserDefaults::start("domain", {});
    EXPECT_EQ(UserDefaults::value("Old"), 1);
    PreferenceDomain domain("domain");
    domain.setValue("New", 2);
    ASSERT_TRUE(domain.synchronize());
    EXPECT_EQ(readPropertyListFile(Folders::home() + "/.config/Gantrix/domain.plist").value.toMap().keys(),
              QStringList({"New", "Old"}))
        << "older settings are found without a programming too";

    store(older, "Programming.plist", QVariantList());
    startAnew();
    EXPECT_EQ(Folders::data(), older);
    EXPECT_EQ(PreferenceDomain("domain").path(), Folders::userLibrary() + "/Preferences/domain.plist");

    store(newer, "Programming.plist", QVariantList());
    EXPECT_EQ(Folders::data(), older) << "a running program keeps its folders";
    startAnew();
    EXPECT_EQ(Folders::data(), newer);
}

#include "Platform/Folders.h"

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

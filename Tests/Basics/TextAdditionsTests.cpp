#include "Basics/TextAdditions.h"

#include <QStringList>

#include <gtest/gtest.h>

TEST(TextAdditions, abbreviatesOnlyTheUsersOwnFolder)
{
    const QString home = Platform::Folders::home();
    EXPECT_EQ(vx_stringByAbbreviatingWithTildeInPath(home), "~");
    EXPECT_EQ(vx_stringByAbbreviatingWithTildeInPath(home + "/Scripts/a"), "~/Scripts/a");
    EXPECT_EQ(vx_stringByAbbreviatingWithTildeInPath(home.toUpper() + "/Scripts/a"), "~/Scripts/a");
    EXPECT_EQ(vx_stringByAbbreviatingWithTildeInPath(home + "2/a"), home + "2/a");
    EXPECT_EQ(vx_stringByAbbreviatingWithTildeInPath("/etc"), "/etc");
}

TEST(TextAdditions, findsTheContainersOfBoth)
{
    const QStringList page{"root", "A", "page 1"};
    EXPECT_EQ(vx_arrayInCommonWithArray(page, {"root", "A", "page 2"}), QStringList({"root", "A"}));
    EXPECT_EQ(vx_arrayInCommonWithArray(page, {"root"}), QStringList("root"));
    EXPECT_EQ(vx_arrayInCommonWithArray(page, {"B", "A"}), QStringList());
}

#include "Basics/TextScanner.h"

#include <gtest/gtest.h>

TEST(TextScanner, readsItemsAndStaysWhereOneIsMissing)
{
    TextScanner scanner("  GrayColorSpace white:0.500 ALPHA: -1e-2 12,-3 :tail");
    EXPECT_FALSE(scanner.scanInt());
    EXPECT_EQ(scanner.scanLetters(), "GrayColorSpace");
    EXPECT_FALSE(scanner.scanLiteral("red:"));
    EXPECT_TRUE(scanner.scanLiteral("white:"));
    EXPECT_EQ(scanner.scanDouble(), 0.5);
    EXPECT_TRUE(scanner.scanLiteral("alpha:"));
    EXPECT_EQ(scanner.scanDouble(), -0.01);
    EXPECT_EQ(scanner.scanInt(), 12);
    EXPECT_FALSE(scanner.scanDouble());
    EXPECT_TRUE(scanner.scanLiteral(","));
    EXPECT_EQ(scanner.scanInt(), -3);
    EXPECT_EQ(scanner.scanUpTo(":"), "");
    EXPECT_TRUE(scanner.scanLiteral(":"));
    EXPECT_EQ(scanner.scanUpTo(":"), "tail");
    EXPECT_EQ(scanner.scanUpTo(":"), "");
    EXPECT_FALSE(scanner.scanInt());
}

TEST(TextScanner, keepsIntegersInTheirRange)
{
    TextScanner scanner("2147483648 -99999999999999999999 2147483647");
    EXPECT_EQ(scanner.scanInt(), 2147483647);
    EXPECT_EQ(scanner.scanInt(), -2147483647 - 1);
    EXPECT_EQ(scanner.scanInt(), 2147483647);
}

TEST(TextScanner, matchesTheFieldsOfDescriptors)
{
    TextScanner scanner("12:*:Piano:13:*:");
    EXPECT_TRUE(scanner.vxw_intOrWildcardMatches(12));
    EXPECT_TRUE(scanner.scanLiteral(":"));
    EXPECT_TRUE(scanner.vxw_stringOrWildcardMatches("any"));
    EXPECT_TRUE(scanner.scanLiteral(":"));
    EXPECT_TRUE(scanner.vxw_stringOrWildcardMatches("PIANO"));
    EXPECT_TRUE(scanner.scanLiteral(":"));
    // A field that does not match is passed all the same.
    EXPECT_FALSE(scanner.vxw_intOrWildcardMatches(12));
    EXPECT_TRUE(scanner.scanLiteral(":"));
    EXPECT_TRUE(scanner.vxw_intOrWildcardMatches(12));
    EXPECT_TRUE(scanner.scanLiteral(":"));
    EXPECT_FALSE(scanner.vxw_stringOrWildcardMatches("")) << "an empty field matches nothing";
}

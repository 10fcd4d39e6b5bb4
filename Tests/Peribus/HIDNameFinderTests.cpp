#include "Peribus/HIDNameFinder.h"

#include <gtest/gtest.h>

#include <set>

TEST(HIDNameFinder, NamesUsages)
{
    struct Case {
        quint32 page;
        quint32 usage;
        const char *name;
        HIDUsageType type;
    };
    const Case cases[] = {
        {0x01, 0x30, "X", HIDUsageType::Known},
        {0x07, 0x04, "A", HIDUsageType::Known},
        {0x07, 0xE7, "Right GUI", HIDUsageType::Known},
        {0x07, 0xE8, "Custom Device", HIDUsageType::Unnamed},
        {0x08, 0x03, "Scroll Lock", HIDUsageType::Known},
        {0x09, 0x1F, "Button 31", HIDUsageType::Known},
        {0x09, 0, "Custom Device", HIDUsageType::None},
        {0x0C, 0xE9, "Volume Increment", HIDUsageType::Known},
        {0x0C, 0x192, "AL Calculator", HIDUsageType::Known},
        {0x0C, 0x224, "AC Back", HIDUsageType::Known},
        {0x0D, 0x42, "Tip Switch", HIDUsageType::Known},
        {0xFF00, 1, "Custom Device", HIDUsageType::Vendor},
        {0xFFFF, 1, "Custom Device", HIDUsageType::None},
        {0, 1, "Custom Device", HIDUsageType::None},
    };
    const HIDNameFinder &finder = HIDNameFinder::sharedNameFinder();
    for (const Case &one : cases) {
        SCOPED_TRACE(testing::Message() << one.page << ":" << one.usage);
        EXPECT_EQ(finder.nameForUsagePage(one.page, one.usage), one.name);
        EXPECT_EQ(finder.hidUsageTypeForUsagePage(one.page, one.usage), one.type);
    }
    EXPECT_EQ(finder.nameForUsagePage(0x07), "Keyboard");
    EXPECT_EQ(finder.nameForUsagePage(0xFF00), "Custom Usage Page");
    EXPECT_EQ(finder.defaultUsageNameForUsagePage(0x07), "[ Usage    7:<default> ]");
    EXPECT_EQ(finder.nameOfCollectionWithUsagePage(0x01, 0x06), "Application");
    EXPECT_EQ(finder.nameOfCollectionWithUsagePage(0x01, 0x30), "");
}

TEST(HIDNameFinder, FollowsItsTables)
{
    const std::vector<UsagePage> tables = {
        {0x20,
         "Knobs",
         {{1, {"Big Knob"}}, {5, {"Dubious", nullptr}, Doubtful}, {7, {"Padding"}, Spurious}},
         "[.usage.] of [.usage.]",
         "Knob"},
        {0xFF01, "Never shown", {{1, {"Light"}}}},
    };
    const HIDNameFinder finder(tables);
    EXPECT_EQ(finder.nameForUsagePage(0x20, 1), "Big Knob");
    EXPECT_EQ(finder.nameForUsagePage(0x20, 6), "6 of 6");
    EXPECT_EQ(finder.defaultUsageNameForUsagePage(0x20), "Knob");
    EXPECT_TRUE(finder.doubtfulFlagForUsagePage(0x20, 5));
    EXPECT_FALSE(finder.doubtfulFlagForUsagePage(0x20, 7));
    EXPECT_TRUE(finder.spuriousFlagForUsagePage(0x20, 7));
    EXPECT_FALSE(finder.spuriousFlagForUsagePage(0x21, 7));
    EXPECT_EQ(finder.nameForUsagePage(0xFF01), "Custom Usage Page");
    EXPECT_EQ(finder.hidUsageTypeForUsagePage(0xFF01, 1), HIDUsageType::Known);
}

/// Documents look controls up by their names.
TEST(HIDNameFinder, NamesAreUniqueWithinAPage)
{
    for (const UsagePage &page : usageTables()) {
        std::set<std::string> names;
        std::set<quint32> usages;
        for (const UsageRun &run : page.runs)
            for (size_t i = 0; i < run.names.size(); ++i) {
                EXPECT_TRUE(usages.insert(run.first + quint32(i)).second)
                    << page.name << " " << run.first + i;
                EXPECT_TRUE(!run.names[i] || names.insert(run.names[i]).second)
                    << page.name << " " << run.first + i;
            }
    }
}

#include "Basics/VXVersionNumber.h"

#include "Platform/Bundle.h"

#include <gtest/gtest.h>

TEST(VXVersionNumber, readsAndPrintsTexts)
{
    using enum VXVersionNumber::Phase;
    const struct {
        QString text;
        VXVersionNumber::Phase phase;
        const char *printed;
    } cases[] = {
        {"10.13.6", Release, "10.13.6"},
        {"4.0", Release, "4"},
        {"10.13.0", Release, "10.13"},
        {"4.10B2", Beta, "4.10.0b2"},
        {"4.1rc3", Candidate, "4.1.0f3"},
        {"4.1f3", Candidate, "4.1.0f3"},
        {"2.0d7", Development, "2.0.0d7"},
        {"1.0r2", Release, "1.0.0r2"},
        {"1.0b", Beta, "1"},
        {"1.0beta2", Alpha, "1.0.0a2"},
        {" 1 . 2 . 3 . 4", Release, "1.2.3"},
        {"10.x", Release, "10"},
        {"x", Release, "0"},
        {"99999999999", Release, "2147483647"},
        {"", Release, "0"},
        {QString(), Development, "0"},
    };
    for (const auto &[text, phase, printed] : cases) {
        EXPECT_EQ(VXVersionNumber(text).phase, phase) << text.toStdString();
        EXPECT_EQ(VXVersionNumber(text).stringValue(), printed) << text.toStdString();
    }
}

TEST(VXVersionNumber, ordersByNumbersThenPhase)
{
    const char *const ascending[] = {"1.0b",  "1.0",   "1.0r2", "1.9.9", "1.10", "2.0d1",
                                     "2.0a1", "2.0a2", "2.0b1", "2.0f1", "2.0"};
    for (size_t i = 1; i < std::size(ascending); ++i)
        EXPECT_LT(VXVersionNumber(ascending[i - 1]), VXVersionNumber(ascending[i])) << ascending[i];
    EXPECT_EQ(VXVersionNumber("2.0f1"), VXVersionNumber("2rc1"));
    EXPECT_EQ(VXVersionNumber(), VXVersionNumber(QString()));
}

TEST(VXVersionNumber, knowsTheBuild)
{
    EXPECT_GE(VXVersionNumber::versionNumberFromMainBundle(), VXVersionNumber("4.5.0"));
    EXPECT_TRUE(VXVersionNumber::versionNumberFromMainBundle().isReleasePhase());
    Platform::Bundle::setVersion("5.0b3");
    EXPECT_EQ(VXVersionNumber::versionNumberFromMainBundle(), VXVersionNumber("5b3"));
}

#include "Common/GantrixHelper.h"

#include "Common/CorvaneController.h"
#include "Common/Elements/RootGroup.h"
#include "Platform/PropertyList.h"
#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

void savePages(const QStringList &titles)
{
    QVariantList pages;
    for (const QString &title : titles)
        pages << QVariantMap{{"Type", "Page"}, {"Title", title}};
    CorvaneController::sharedInstance();
    ASSERT_TRUE(
        writePropertyListFile(CorvaneController::applicationSupportFolder() + "/Programming.plist", pages));
}

QString runningPages()
{
    const auto root = RootGroup::defaultRootGroup();
    QStringList titles;
    for (const auto &page : root->children())
        titles << static_cast<ElementCollection &>(*page).title();
    return root->isEnabled() ? titles.join(",") : QString();
}

} // namespace

TEST(GantrixHelper, StepsBackForTheEditorAndWhileTheUserIsAway)
{
    SimulatedApplications &applications = testMachine().applications();
    SimulatedSession &session = testMachine().session();
    savePages({"a"});
    {
        const GantrixHelper helper;
        EXPECT_EQ(runningPages(), "a");

        const Application editor =
            applications.launch("/usr/bin/Gantrix", {.bundleIdentifier = "com.halvex.Gantrix4"});
        EXPECT_FALSE(helper.active());
        EXPECT_EQ(runningPages(), "");
        EXPECT_FALSE(CorvaneController::sharedInstance().isRunning());
        savePages({"a", "b"});
        applications.quit(applications.launch("/usr/bin/other"));
        EXPECT_EQ(runningPages(), "");
        session.setAsleep(true);
        applications.quit(editor);
        EXPECT_EQ(runningPages(), "");
        session.setAsleep(false);
        EXPECT_TRUE(helper.active());
        EXPECT_EQ(runningPages(), "a,b");

        session.setActive(false);
        session.setAsleep(true);
        session.setAsleep(false);
        EXPECT_EQ(runningPages(), "");
        EXPECT_TRUE(helper.active());
        session.setActive(true);
        EXPECT_EQ(runningPages(), "a,b");
    }
    EXPECT_FALSE(CorvaneController::sharedInstance().isRunning());
}

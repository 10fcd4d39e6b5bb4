#include "Basics/ProductFolder.h"
#include "Engine/GantrixHelper.h"

#include "Basics/CorvanePrefs.h"
#include "Engine/CorvaneController.h"
#include "Platform/Folders.h"
#include "Platform/PropertyList.h"
#include "Programming/RootGroup.h"
#include "Support/TestMachine.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QProcess>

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
    ASSERT_TRUE(writePropertyListFile(applicationSupportFolder() + "/Programming.plist", pages));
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

namespace
{

/// The program on this machine, with the test's home folder.
struct HelperProcess : QProcess {
    explicit HelperProcess(bool isStartedByEditor = false)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", Folders::home());
        if (isStartedByEditor)
            environment.insert("com.halvex.Gantrix.ignoreHelperDisabled", "YES");
        setProcessEnvironment(environment);
        start(GANTRIX_HELPER, QStringList());
    }

    /// Answers the exit code, or nothing when it doesn't end or crashes.
    std::optional<int> end()
    {
        const bool hasEnded = waitForFinished(20'000);
        return hasEnded && exitStatus() == NormalExit ? std::optional(exitCode()) : std::nullopt;
    }
};

bool waitUntilActive()
{
    const QDeadlineTimer end(20'000);
    while (!end.hasExpired())
        if (GantrixHelperService::active().value_or(false))
            return true;
    return false;
}

} // namespace

TEST(GantrixHelper, AnswersTheEditorAndRunsOnlyOnceAndWhenItMay)
{
    CorvaneController::sharedInstance();
    EXPECT_EQ(GantrixHelperService::active(), std::nullopt);
    {
        HelperProcess helper;
        ASSERT_TRUE(waitUntilActive());
        EXPECT_EQ(HelperProcess().end(), 0) << "there is one already";
        GantrixHelperService::setKeyboardResourceID(1);
        EXPECT_EQ(GantrixHelperService::active(), true);
        EXPECT_TRUE(QFile::exists(Folders::userLibrary() + "/Logs/Gantrix/Gantrix Helper.log"));
        helper.terminate();
        EXPECT_EQ(helper.end(), 0);
        EXPECT_EQ(GantrixHelperService::active(), std::nullopt);
    }
    CorvanePrefs::sharedPrefs().helperEnabled = false;
    ASSERT_TRUE(CorvanePrefs::sharedPrefs().writeToDisk(true));
    EXPECT_EQ(HelperProcess().end(), 0);

    HelperProcess helper(true);
    EXPECT_TRUE(waitUntilActive());
    helper.terminate();
    EXPECT_EQ(helper.end(), 0);
}

#include "Support/Programming.h"

#include "Support/TestMachine.h"

#include "Applications/ProcessMonitor.h"
#include "Basics/CorvaneUndoManager.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// Groups of pages that each hold a wired key.
class ElementGroupTest : public testing::Test
{
protected:
    ElementGroupTest() { ProcessMonitor::sharedProcessMonitor(); }
    ~ElementGroupTest() override { root->removeAllChildren(); }

    QVariantMap page(const QString &title, const QVariantMap &settings = {})
    {
        QVariantMap page = document.page({{title + " key", "TestSource"}, {title + " out", "TestActor"}},
                                         {title + " key>" + title + " out"}, settings);
        page.insert("Title", title);
        return page;
    }
    QVariantMap groupFor(const QString &application, const QVariantList &children, QVariantMap settings = {})
    {
        settings.insert(
            {{"Title", application},
             {"ProcessInfo", QVariantMap{{"Processes", QVariantList{QVariantMap{{"Path", pathOf(application)},
                                                                                {"Layer", 1}}}}}}});
        return TestDocument::group(children, settings);
    }
    static QString pathOf(const QString &application) { return "/Applications/" + application + ".app"; }
    void bringToFront(const QString &application)
    {
        SimulatedApplications &applications = testMachine().applications();
        Application &running = running_[application];
        if (!running)
            running = applications.launch(pathOf(application));
        applications.bringToFront(running);
    }

    void build(const QVariantMap &item)
    {
        root->buildPages({item});
        root->enable();
        root->updateChildrenActiveState();
    }
    template <class T = ElementPage>
    T &find(const QString &title) const
    {
        for (const auto &each : root->allDescendantsOfKind<T>())
            if (each->title() == title)
                return *each;
        qFatal("There is no %s", qPrintable(title));
    }
    /// The titles of the pages that run.
    QString active() const
    {
        QString titles;
        for (const auto &page : root->allDescendantsOfKind<ElementPage>())
            if (page->isEnabled())
                titles += page->title();
        return titles;
    }

    const std::shared_ptr<RootGroup> root = RootGroup::defaultRootGroup();
    TestDocument document;

private:
    QMap<QString, Application> running_;
};

TEST_F(ElementGroupTest, FollowsTheFrontApplication)
{
    build(groupFor("Editor", {page("A"), TestDocument::group({page("B")})}));
    const auto press = [&] {
        document.send("A key", 1);
        document.send("A key", 0);
        return document.block<TestActorElement>("A out").acted.size();
    };
    EXPECT_EQ(active(), "");
    EXPECT_EQ(press(), 0) << "nothing acts while another application is in front";
    bringToFront("Editor");
    EXPECT_EQ(active(), "AB");
    EXPECT_EQ(press(), 2);
    bringToFront("Mail");
    EXPECT_EQ(active(), "");
    EXPECT_EQ(press(), 2);

    auto &group = find<ElementGroup>("Editor");
    group.setDebug(true);
    EXPECT_EQ(active(), "AB");
    group.disable();
    group.enable();
    EXPECT_FALSE(group.debug());
    EXPECT_EQ(active(), "");
    group.doChange("ProcessInfoEnabled", false);
    EXPECT_EQ(active(), "AB");
}

TEST_F(ElementGroupTest, LetsOnlyTheFirstThatCanRun)
{
    build(TestDocument::group(
        {page("A", {{"Enabled", 0}}), groupFor("Editor", {page("B"), page("C")}), page("D"), page("E")},
        {{"ActivateOnlyOne", true}}));
    EXPECT_EQ(active(), "D");
    bringToFront("Editor");
    EXPECT_EQ(active(), "BC");
    find("A").doEnable();
    EXPECT_EQ(active(), "A");
    bringToFront("Mail");
    find("A").doDisable();
    EXPECT_EQ(active(), "D");
    find("D").doDisable();
    EXPECT_EQ(active(), "E");
    find("E").doDisable();
    EXPECT_EQ(active(), "");
}

TEST_F(ElementGroupTest, LetsTheNextRunWhenTheFirstMovesOut)
{
    build(TestDocument::group({page("A"), page("B")}, {{"Title", "Turns"}, {"ActivateOnlyOne", true}}));
    const auto undo = CorvaneUndoManager::currentUndoManager();
    find<ElementGroup>("Turns").doRemoveChildren({shared(&find("A"))});
    undo->endTurn();
    EXPECT_EQ(active(), "B");
    undo->undo();
    EXPECT_EQ(active(), "A");
    undo->redo(); // as undo does with a page that was moved in
    EXPECT_EQ(active(), "B");
}

TEST_F(ElementGroupTest, OnlyASwitchedOffGroupIsSaidToBeDisabled)
{
    build(groupFor("Editor", {TestDocument::group({page("A")}), page("B")}, {{"ActivateOnlyOne", true}}));
    const auto states = [this] {
        return find("A").localizedEnabledState() + '|' + find("B").localizedEnabledState();
    };
    EXPECT_EQ(states(), "Enabled - Not Active Now|Enabled - Not Active Now");
    bringToFront("Editor");
    EXPECT_EQ(states(), "Enabled|Enabled - Not Active Now");
    find<ElementGroup>("Editor").doDisable();
    EXPECT_EQ(states(), "Disabled - In a Disabled Group|Disabled - In a Disabled Group");
}

TEST_F(ElementGroupTest, DecidesAgainWhenAChildIsEnabledOrRestored)
{
    build(groupFor("Editor", {TestDocument::group({page("A")}, {{"Title", "Inner"}})}));
    auto &inner = find<ElementGroup>("Inner");
    const auto undo = CorvaneUndoManager::currentUndoManager();
    inner.doDisable();
    inner.doEnable();
    EXPECT_EQ(active(), "") << "the user's switch does not overrule the condition";

    // The snapshot says that the group rests, but by the time it is restored its container runs.
    undo->endTurn();
    inner.doDisable();
    undo->endTurn();
    bringToFront("Editor");
    EXPECT_EQ(active(), "");
    undo->undo();
    EXPECT_EQ(active(), "A");
    // And the other way round.
    undo->redo();
    bringToFront("Mail");
    undo->undo();
    EXPECT_EQ(active(), "");
}

TEST_F(ElementGroupTest, ADocumentHoldsTheUsersChoiceAlsoWhenASwitchWasUndone)
{
    build(TestDocument::group({page("A", {{"Enabled", 0}})}));
    auto &layer = find("A");
    layer.switchTo(true); // by a key
    const auto undo = CorvaneUndoManager::currentUndoManager();
    const auto undoAndRedoTwice = [&](int choiceBefore, const char *activeAfter) {
        for (int times = 0; times < 2; ++times) {
            undo->undo();
            EXPECT_EQ(active(), "A");
            EXPECT_EQ(layer.dictRepresentation()["Enabled"], choiceBefore);
            undo->redo();
            EXPECT_EQ(active(), activeAfter);
            EXPECT_EQ(layer.dictRepresentation()["Enabled"], 0);
        }
    };
    undo->endTurn();
    layer.doDisable();
    undo->endTurn();
    undoAndRedoTwice(0, "");

    // The key has switched it on again before the user takes back his own switch.
    undo->undo();
    layer.doEnable();
    undo->endTurn();
    layer.doDisable();
    undo->endTurn();
    layer.switchTo(true);
    undoAndRedoTwice(1, "A");
}

TEST_F(ElementGroupTest, ReadsOlderConditions)
{
    const QVariantMap current{
        {"Processes", QVariantList{QVariantMap{{"Path", pathOf("Editor")}, {"Layer", 1}}}}};
    const struct {
        QVariantMap settings;
        bool isRead, isOn;
    } cases[] = {{{}, true, false},
                 {{{"ProcessInfo", current}}, true, true},
                 {{{"ProcessInfo", current}, {"ProcessInfoEnabled", false}}, true, false},
                 {{{"ProcessInfo", QVariantMap{{"Mode", QVariantList()}}}}, true, false},
                 {{{"ProcessInfo", "text"}}, false, false},
                 {{{"ActivateOnlyOne", "yes"}}, true, false},
                 {{{"ActivateOnlyOne", QVariantList()}}, false, false}};
    for (const auto &each : cases) {
        const auto group =
            ElementCollection::collectionWithDictionary(TestDocument::group({}, each.settings));
        ASSERT_EQ(group != nullptr, each.isRead) << qPrintable(each.settings.keys().join(" "));
        const bool isOn = group && as<ElementGroup>(group)->hasTargetApplicationRequirements();
        EXPECT_EQ(isOn, each.isOn) << qPrintable(each.settings.keys().join(" "));
    }
}

} // namespace

#include "EditedPage.h"

#include "Editor/Page/PageView.h"
#include "Editor/Shared/Commands.h"

#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QTest>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

struct UnaskedChanges : testing::Test, EditedPage {
    UnaskedChanges()
    {
        view.resize(800, 600);
        view.displayPage(shared(&page()));
        Commands::offer(&view, {{Command::Undo, [this] { undo(); }}});
    }

    void mouse(QEvent::Type type, const QPointF &point)
    {
        QMouseEvent event(type, point, point, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                          Qt::LeftButton, {});
        QApplication::sendEvent(view.viewport(), &event);
        undoManager->endTurn();
    }
    void hold(const QString &name, const QPointF &by)
    {
        mouse(QEvent::MouseButtonPress, bodyOf(name));
        mouse(QEvent::MouseMove, bodyOf(name) + by);
    }
    void release() { mouse(QEvent::MouseButtonRelease, {}); }
    void move(const QString &name, const QPointF &by) { hold(name, by), release(); }

    void perform(Command command, const QStringList &names)
    {
        Blocks blocks;
        for (const QString &name : names)
            blocks.push_back(shared(&block(name)));
        view.editor().selection.select(blocks);
        EXPECT_TRUE(Commands::perform(command, &view));
        undoManager->endTurn();
    }

    PageView view;
};

} // namespace

TEST_F(UnaskedChanges, AWireThatWasCutBetweenStackedBlocksStaysCut)
{
    move("free", outputOf("fed") - inputOf("free"));
    ASSERT_EQ(feederOf("free"), &block("fed"));
    perform(Command::IsolateSelection, {"free"});

    move("number", {0, 40});
    EXPECT_FALSE(feederOf("free")) << "another block was moved";
    perform(Command::SelectAll, {});
    move("fed", {20, 20});
    EXPECT_FALSE(feederOf("free")) << "both were moved";
    perform(Command::Delete, {"free"});
    undo();
    EXPECT_FALSE(feederOf("free")) << "one came back";

    for (int step = 0; step < 3; ++step)
        undo();
    EXPECT_EQ(feederOf("free"), &block("fed"));
    undo();
    EXPECT_FALSE(feederOf("free"));
}

TEST_F(UnaskedChanges, APasteLandsFree)
{
    perform(Command::Copy, {"fed"});
    for (int i = 0; i < 3; ++i)
        perform(Command::Paste, {});
    EXPECT_EQ(page().connectionController()->dictRepresentation().size(), 1);
}

TEST_F(UnaskedChanges, ACommandPutsBackWhatTheMouseHolds)
{
    const QPointF start = location("free");
    move("free", {0, 40});
    hold("free", {100, 40});
    Commands::perform(Command::Undo, &view);
    release();
    EXPECT_EQ(location("free"), start);
    EXPECT_FALSE(undoManager->dirty());
    undoManager->redo();
    EXPECT_EQ(location("free"), start + QPointF(0, 40));
}

TEST_F(UnaskedChanges, ThePictureOfThePageNeedsNoSelection)
{
    perform(Command::CopyPagePicture, {});
    EXPECT_GE(QApplication::clipboard()->image().width(), page().boundsOfAllElements().width());
}

TEST(Undo, BringsBackTheWireOfAnOutputThatASettingTookAway)
{
    const Programming programming{
        {{"virtual", "VirtualButton", {{"VirtualSourceType", 3}}}, {"fed", "TestActor"}}, {"virtual>fed"}};
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    programming.block("virtual").doChange("VirtualSourceType", 2);
    ASSERT_FALSE(EditedPage::feederOf(programming.block("fed")));
    undoManager->undo();
    EXPECT_EQ(EditedPage::feederOf(programming.block("fed")), &programming.block("virtual"));
    undoManager->removeAllActions();
}

TEST(Undo, BringsBackAPulseThatWasOnReadyForTheNextPress)
{
    const Programming programming{{{"key", "TestSource"}, {"pulse", "Pulse"}, {"fed", "TestActor"}},
                                  {"key>pulse", "pulse>fed"}};
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    programming.send("key", 1);
    programming.send("key", 0);
    programming.page().doRemoveChildren({shared(&programming.block("pulse"))});
    undoManager->undo();
    auto &acted = programming.block<TestActorElement>("fed").acted;
    acted.clear();
    programming.send("key", 1);
    EXPECT_TRUE(acted.contains(1));
    undoManager->removeAllActions();
}

#include "Basics/CorvaneUndoManager.h"

#include "Platform/Log.h"
#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

struct Block : Object {
    int width = 0;
    int height = 0;
};

class CorvaneUndoManagerTest : public testing::Test
{
protected:
    CorvaneUndoManagerTest()
    {
        observations.observe(CorvaneUndoManagerEditedChanged, manager.get(),
                             [&](const auto &) { ++changes; });
    }

    /// Each edit is a turn of its own, as one made by a user is.
    void edit(const std::shared_ptr<Block> &block, int Block::*setting, int value)
    {
        change(block, setting, value);
        testMachine().settle();
    }

    void change(const std::shared_ptr<Block> &block, int Block::*setting, int value)
    {
        manager->registerUndo(block, setting == &Block::width ? "setWidth" : "setHeight",
                              [=, this, old = (*block).*setting] { change(block, setting, old); });
        (*block).*setting = value;
        ++registered;
    }

    std::shared_ptr<CorvaneUndoManager> manager = std::make_shared<CorvaneUndoManager>();
    std::shared_ptr<Block> one = std::make_shared<Block>();
    std::shared_ptr<Block> other = std::make_shared<Block>();
    Observations observations;
    int changes = 0;
    int registered = 0;
};

TEST_F(CorvaneUndoManagerTest, EditsInARowOfOneSettingAreOneStep)
{
    for (int width : {1, 2, 3})
        edit(one, &Block::width, width);
    edit(one, &Block::height, 4);
    edit(other, &Block::height, 5);
    edit(one, &Block::height, 6);
    manager->clearLastTargetAndSelector();
    edit(one, &Block::height, 7);

    for (const int height : {6, 4}) {
        manager->undo();
        EXPECT_EQ(one->height, height);
    }
    manager->undo();
    EXPECT_EQ(other->height, 0);
    manager->undo();
    EXPECT_EQ(one->height, 0);
    EXPECT_EQ(one->width, 3);
    manager->undo();
    EXPECT_EQ(one->width, 0);
    EXPECT_FALSE(manager->canUndo());

    manager->redo();
    EXPECT_EQ(one->width, 3);
    edit(one, &Block::width, 8);
    manager->undo();
    EXPECT_EQ(one->width, 3) << "an edit after a redo is a new step";
}

TEST_F(CorvaneUndoManagerTest, AnEditIsAStepAndARunIsOneThatHoldsEachObjectOnce)
{
    const auto widen = [&](const std::vector<std::shared_ptr<Block>> &blocks, const void *run = nullptr) {
        manager->edit(
            [&] {
                for (const auto &block : blocks)
                    change(block, &Block::width, block->width + 1);
            },
            run);
        testMachine().settle();
    };
    const int typing = 0, dragging = 0;
    widen({one});
    widen({one});
    widen({one}, &typing);
    widen({one, other}, &typing);
    widen({one, other}, &typing);
    widen({one}, &dragging);
    edit(one, &Block::width, 7);
    widen({one}, &dragging);

    const struct {
        int width, otherWidth, restored;
    } before[] = {{7, 2, 1}, {6, 2, 1}, {5, 2, 1}, {2, 0, 2}, {1, 0, 1}, {0, 0, 1}};
    for (const auto &[width, otherWidth, restored] : before) {
        registered = 0;
        manager->undo();
        EXPECT_EQ(one->width, width);
        EXPECT_EQ(other->width, otherWidth) << width;
        EXPECT_EQ(registered, restored) << width;
    }
    EXPECT_FALSE(manager->canUndo());
}

TEST_F(CorvaneUndoManagerTest, TheFlagFollowsUndoAndRedo)
{
    EXPECT_FALSE(manager->dirty());
    edit(one, &Block::width, 1);
    edit(one, &Block::height, 1);
    EXPECT_TRUE(manager->dirty());
    EXPECT_EQ(changes, 1);
    manager->undo();
    EXPECT_TRUE(manager->dirty());
    manager->undo();
    EXPECT_FALSE(manager->dirty());
    manager->redo();
    EXPECT_TRUE(manager->dirty());
    EXPECT_EQ(changes, 3);
}

TEST_F(CorvaneUndoManagerTest, UndoingPastASaveMakesDirtyAndRedoingCleanAgain)
{
    edit(one, &Block::width, 1);
    manager->setClean();
    EXPECT_FALSE(manager->dirty());
    EXPECT_EQ(changes, 2);
    manager->undo();
    EXPECT_EQ(one->width, 0);
    EXPECT_TRUE(manager->dirty());
    EXPECT_EQ(changes, 3);
    manager->redo();
    EXPECT_EQ(one->width, 1);
    EXPECT_FALSE(manager->dirty());
}

TEST_F(CorvaneUndoManagerTest, AChangeWithoutAStepStaysUnsavedWhateverIsUndone)
{
    manager->setDirty();
    EXPECT_TRUE(manager->dirty());
    EXPECT_EQ(changes, 1);
    EXPECT_FALSE(manager->canUndo());

    manager->setClean();
    edit(one, &Block::width, 1);
    manager->setDirty();
    manager->undo();
    EXPECT_EQ(one->width, 0);
    EXPECT_TRUE(manager->dirty());
    manager->redo();
    EXPECT_TRUE(manager->dirty());
}

TEST_F(CorvaneUndoManagerTest, TheSharedOneCanBeReplacedButNotRemoved)
{
    CorvaneUndoManager::setCurrentUndoManager(manager);
    const LogCapture log;
    CorvaneUndoManager::setCurrentUndoManager(nullptr);
    EXPECT_EQ(log.messages(), QStringList("undoManager != nil failed"));
    EXPECT_EQ(CorvaneUndoManager::currentUndoManager(), manager);
}

} // namespace

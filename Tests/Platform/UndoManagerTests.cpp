#include "Platform/UndoManager.h"

#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

/// A value whose changes can be undone.
class Value : public Object
{
public:
    explicit Value(UndoManager &manager) : manager_(manager) {}
    ~Value() override { manager_.removeAllActionsWithTarget(this); }

    void set(int value)
    {
        manager_.registerUndo(shared_from_this(), "set", [this, old = value_] { set(old); });
        value_ = value;
    }
    int get() const { return value_; }

private:
    UndoManager &manager_;
    int value_ = 0;
};

class UndoManagerTest : public testing::Test
{
protected:
    UndoManager manager;
    std::shared_ptr<Value> one = std::make_shared<Value>(manager);
    std::shared_ptr<Value> other = std::make_shared<Value>(manager);
};

TEST_F(UndoManagerTest, WhatOneTurnRegisteredIsOneStep)
{
    MainLoop &loop = testMachine().mainLoop();
    loop.callLater([&] {
        one->set(1);
        other->set(1);
        one->set(2);
    });
    loop.callLater([&] { one->set(3); });
    testMachine().settle();

    manager.undo();
    EXPECT_EQ(one->get(), 2);
    manager.undo();
    EXPECT_EQ(one->get(), 0);
    EXPECT_EQ(other->get(), 0);
    EXPECT_FALSE(manager.canUndo());
    manager.undo();

    manager.redo();
    EXPECT_EQ(one->get(), 2);
    EXPECT_EQ(other->get(), 1);
    manager.redo();
    EXPECT_EQ(one->get(), 3);
    EXPECT_FALSE(manager.canRedo());
    manager.redo();
    EXPECT_EQ(one->get(), 3);
    manager.undo();
    EXPECT_EQ(one->get(), 2);
}

TEST_F(UndoManagerTest, ANewEditClearsTheRedo)
{
    one->set(1);
    manager.endTurn();
    one->set(2);
    EXPECT_TRUE(manager.canUndo());
    manager.undo();
    EXPECT_TRUE(manager.canRedo());
    one->set(3);
    EXPECT_FALSE(manager.canRedo());
    manager.undo();
    EXPECT_EQ(one->get(), 1);
    manager.undo();
    EXPECT_EQ(one->get(), 0);
}

TEST_F(UndoManagerTest, TheActionsOfOneTargetCanGo)
{
    one->set(1);
    other->set(1);
    manager.endTurn();
    one->set(2);
    manager.endTurn();
    manager.removeAllActionsWithTarget(one.get());
    manager.undo();
    EXPECT_EQ(one->get(), 2);
    EXPECT_EQ(other->get(), 0);
    EXPECT_FALSE(manager.canUndo());
}

TEST_F(UndoManagerTest, ActionsRemovedDuringAnUndoAreNotRun)
{
    one->set(1);
    manager.registerUndo(other, "remove", [&] { manager.removeAllActionsWithTarget(one.get()); });
    manager.undo();
    EXPECT_EQ(one->get(), 1);
}

TEST_F(UndoManagerTest, KeepsTargetsUntilTheirActionsGo)
{
    const std::weak_ptr<Value> watched = one;
    one->set(1);
    manager.undo();
    one.reset();
    EXPECT_FALSE(watched.expired());
    manager.redo();
    EXPECT_EQ(watched.lock()->get(), 1);
    manager.undo();
    other->set(1); // clears the redo, and with it the target, which removes its actions as it goes
    EXPECT_TRUE(watched.expired());
    manager.undo();
    EXPECT_EQ(other->get(), 0);
}

} // namespace

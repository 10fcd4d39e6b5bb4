#pragma once

#include "Platform/Notifications.h"
#include "Platform/UndoManager.h"

/// Posted by the undo manager whenever `dirty` was set.
extern const Platform::NotificationName CorvaneUndoManagerEditedChanged;

/// The undo of all edits of the programming. Edits in a row that register the same target and the same
/// operation are one step, and the manager knows whether the programming has changes that are not saved.
class CorvaneUndoManager : public Platform::UndoManager
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    static std::shared_ptr<CorvaneUndoManager> currentUndoManager();
    static void setCurrentUndoManager(const std::shared_ptr<CorvaneUndoManager> &undoManager);

    /// The operation is a literal: it is remembered, and compared by its text.
    void registerUndo(const std::shared_ptr<Platform::Object> &target, const char *operation,
                      std::function<void()> action) override;
    void undo() override;
    void redo() override;

    /// Carries out an edit, or all that are made or undone together. The programming has a way of its own, so
    /// as to take them as one change.
    using CarryOut = void (*)(const std::function<void()> &edit);
    static inline constinit CarryOut carryOut = [](const auto &edit) { edit(); };

    /// To be called where a new user action begins, so that its first edit opens a new step.
    void clearLastTargetAndSelector();

    /// Makes an edit of several objects, none of which is left out of its step. Such edits in a row are one
    /// step when they name the same `run`, such as the field that the user types into.
    void editSeveral(const std::function<void()> &edit, const void *run = nullptr);

    /// After edits that came to nothing: drops their step, where one was added since there were so many. The
    /// programming then counts as saved if it did before.
    void forgetStepAfter(size_t stepCount);

    bool dirty() const { return dirty_; }
    /// After a save.
    void setClean();
    /// For changes that can't be undone.
    void setDirty();
    /// Changes the flag in such a way that undo changes it back.
    void doSetDirty(bool dirty);

private:
    void removeFlagActions() { removeAllActionsWithTarget(this); }

    std::shared_ptr<Platform::Object> lastTarget_;
    const char *lastSelector_ = nullptr;
    const void *lastRun_ = nullptr;
    bool dirty_ = false;
};

/// What is edited while it lives joins neither the edit before it nor the one after it.
class UndoStep
{
public:
    UndoStep() { begin(); }
    ~UndoStep() { begin(); }
    UndoStep(const UndoStep &) = delete;

    /// For a step that goes on over several turns, such as typing or a drag.
    static void begin() { CorvaneUndoManager::currentUndoManager()->clearLastTargetAndSelector(); }
};

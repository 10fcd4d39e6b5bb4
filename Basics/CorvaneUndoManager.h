#pragma once

#include "Platform/Notifications.h"
#include "Platform/UndoManager.h"

#include <set>
#include <string_view>

/// Posted by the undo manager whenever `dirty` was set.
extern const Platform::NotificationName CorvaneUndoManagerEditedChanged;

/// The undo of all edits of the programming. It also knows whether there are changes that are not saved.
class CorvaneUndoManager : public Platform::UndoManager
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    static std::shared_ptr<CorvaneUndoManager> currentUndoManager();
    static void setCurrentUndoManager(const std::shared_ptr<CorvaneUndoManager> &undoManager);

    /// Joins the step of what was registered right before it, if that was the same operation on the same
    /// target. The operation is a literal: it is remembered.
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

    /// Makes a user's edit of any number of objects, which is a step of its own. Those in a row that name the
    /// same `run`, such as the field that the user types into, are one step.
    void edit(const std::function<void()> &change, const void *run = nullptr);

    /// After edits that came to nothing: drops their step, where one was added since there were so many. The
    /// programming then counts as saved if it did before.
    void forgetStepAfter(size_t stepCount);

    /// With those that joined the step before them.
    quint64 editCount() const { return editCount_; }
    bool dirty() const { return dirty_; }
    /// After a save.
    void setClean();
    /// For changes that can't be undone.
    void setDirty();
    /// Changes the flag in such a way that undo changes it back.
    void doSetDirty(bool dirty);

private:
    void removeFlagActions() { removeAllActionsWithTarget(this); }

    /// What the last step takes back anyway: all that its run has changed or, without a run, the last change.
    std::set<std::pair<std::shared_ptr<Platform::Object>, std::string_view>> lastTargetsAndSelectors_;
    const void *lastRun_ = nullptr; ///< whose they are
    const void *run_ = nullptr;     ///< of the edit that is being made
    quint64 editCount_ = 0;
    bool dirty_ = false;
};

/// A step that goes on over several turns, such as typing or a drag.
struct UndoStep {
    static void begin() { CorvaneUndoManager::currentUndoManager()->clearLastTargetAndSelector(); }
};

/// What is edited while it lives joins neither the edit before it nor the one after it.
class StandsAlone
{
public:
    StandsAlone() { UndoStep::begin(); }
    ~StandsAlone() { UndoStep::begin(); }
    StandsAlone(const StandsAlone &) = delete;
};

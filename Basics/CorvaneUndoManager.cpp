#include "Basics/CorvaneUndoManager.h"

#include "Platform/Log.h"

#include <QScopedValueRollback>

#include <algorithm>

using namespace Platform;

const NotificationName CorvaneUndoManagerEditedChanged("CorvaneUndoManagerEditedChanged");

const Class CorvaneUndoManager::classObject{"CorvaneUndoManager", &UndoManager::classObject};

namespace
{

/// Never destroyed: what it keeps alive would ask for it while it goes.
std::shared_ptr<CorvaneUndoManager> &shared()
{
    static auto &manager = *new auto(std::make_shared<CorvaneUndoManager>());
    return manager;
}

} // namespace

std::shared_ptr<CorvaneUndoManager> CorvaneUndoManager::currentUndoManager() { return shared(); }

void CorvaneUndoManager::setCurrentUndoManager(const std::shared_ptr<CorvaneUndoManager> &undoManager)
{
    if (undoManager)
        shared() = undoManager;
    else
        logFailed("undoManager != nil");
}

void CorvaneUndoManager::registerUndo(const std::shared_ptr<Object> &target, const char *operation,
                                      std::function<void()> action)
{
    ++editCount_;
    if (!isUndoing() && !isRedoing()) {
        if (run_ != lastRun_)
            clearLastTargetAndSelector();
        if (lastTargetsAndSelectors_.contains({target, operation}))
            return;
        if (!run_)
            clearLastTargetAndSelector();
        else if (!lastTargetsAndSelectors_.empty())
            reopenLastStep();
        lastTargetsAndSelectors_.emplace(target, operation);
        lastRun_ = run_;
    }
    doSetDirty(true);
    UndoManager::registerUndo(target, operation, std::move(action));
}

void CorvaneUndoManager::undo()
{
    clearLastTargetAndSelector();
    carryOut([this] { UndoManager::undo(); });
}

void CorvaneUndoManager::redo()
{
    clearLastTargetAndSelector();
    carryOut([this] { UndoManager::redo(); });
}

void CorvaneUndoManager::clearLastTargetAndSelector()
{
    // Moved out first: a target that goes with them may have edits of its own to remove.
    const auto dropped = std::exchange(lastTargetsAndSelectors_, {});
    lastRun_ = nullptr;
}

void CorvaneUndoManager::edit(const std::function<void()> &change, const void *run)
{
    const QScopedValueRollback within(run_, run);
    if (!run)
        clearLastTargetAndSelector();
    carryOut(change);
    if (!run)
        clearLastTargetAndSelector();
}

void CorvaneUndoManager::forgetStepAfter(size_t stepCount)
{
    if (this->stepCount() != stepCount + 1)
        return;
    clearLastTargetAndSelector();
    const auto isFlag = [this](const auto &target) { return target.get() == this; };
    if (!std::ranges::any_of(dropLastStep(), isFlag))
        return;
    dirty_ = false;
    post(CorvaneUndoManagerEditedChanged, this);
}

void CorvaneUndoManager::setClean()
{
    clearLastTargetAndSelector();
    dirty_ = false;
    removeFlagActions();
    post(CorvaneUndoManagerEditedChanged, this);
}

void CorvaneUndoManager::setDirty()
{
    ++editCount_;
    dirty_ = true;
    // Undoing an earlier edit does not take this change back, so it must not mark the programming as saved.
    removeFlagActions();
    post(CorvaneUndoManagerEditedChanged, this);
}

void CorvaneUndoManager::doSetDirty(bool dirty)
{
    if (dirty == dirty_)
        return;
    // An owning pointer would make the manager keep itself alive.
    const std::shared_ptr<Object> self(std::shared_ptr<Object>(), this);
    UndoManager::registerUndo(self, "doSetDirty", [this, old = dirty_] { doSetDirty(old); });
    dirty_ = dirty;
    post(CorvaneUndoManagerEditedChanged, this);
}

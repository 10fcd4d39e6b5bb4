#include "Basics/CorvaneUndoManager.h"

#include "Platform/Log.h"

#include <algorithm>
#include <cstring>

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
    // The step that holds the first edit of the run already leads back to before all of it.
    if (lastTarget_ && target == lastTarget_ && std::strcmp(operation, lastSelector_) == 0)
        return;
    doSetDirty(true);
    UndoManager::registerUndo(target, operation, std::move(action));
    if (!isUndoing() && !isRedoing()) {
        lastTarget_ = target;
        lastSelector_ = operation;
        lastRun_ = nullptr;
    }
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
    lastTarget_.reset();
    lastSelector_ = nullptr;
    lastRun_ = nullptr;
}

void CorvaneUndoManager::editSeveral(const std::function<void()> &edit, const void *run)
{
    const bool continuesRun = run && run == lastRun_;
    if (continuesRun)
        reopenLastStep();
    clearLastTargetAndSelector();
    carryOut(edit);
    const bool hasStep = continuesRun || lastTarget_;
    clearLastTargetAndSelector();
    lastRun_ = hasStep ? run : nullptr;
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

#include "Platform/UndoManager.h"

#include "Platform/Machine.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

namespace Platform
{

const NotificationName UndoManagerDidReplay{"UndoManagerDidReplay"};

const Class UndoManager::classObject{"UndoManager", &Object::classObject};

namespace
{

struct Action {
    std::shared_ptr<Object> target;
    std::function<void()> run;
};
using Step = std::vector<Action>;

} // namespace

/// Whatever drops actions moves them out of here first: a target may go with its last action, and remove
/// others.
struct UndoManager::Steps {
    std::vector<Step> toUndo;
    std::vector<Step> toRedo;
    Step registering; ///< the edits of this turn or, while a step is replayed, what reverses it
    Step replaying;   ///< what is left to do of that step
    quint64 turn = 0; ///< in which the last edit was registered
    bool isUndoing = false;
    bool isRedoing = false;

    bool isReplaying() const { return isUndoing || isRedoing; }
};

UndoManager::UndoManager() : steps_(std::make_unique<Steps>()) {}

UndoManager::~UndoManager() { removeAllActions(); }

void UndoManager::registerUndo(const std::shared_ptr<Object> &target, const char *,
                               std::function<void()> action)
{
    std::vector<Step> outdated;
    if (!steps_->isReplaying()) {
        outdated.swap(steps_->toRedo);
        const quint64 turn = Machine::current().mainLoop().turn();
        if (std::exchange(steps_->turn, turn) != turn)
            endTurn();
    }
    steps_->registering.push_back({target, std::move(action)});
}

void UndoManager::endTurn()
{
    if (!steps_->isReplaying() && !steps_->registering.empty())
        steps_->toUndo.push_back(std::exchange(steps_->registering, {}));
}

void UndoManager::reopenLastStep()
{
    endTurn();
    if (steps_->isReplaying() || steps_->toUndo.empty())
        return;
    steps_->registering = std::move(steps_->toUndo.back());
    steps_->toUndo.pop_back();
    steps_->turn = Machine::current().mainLoop().turn();
}

size_t UndoManager::stepCount() const
{
    return steps_->toUndo.size() + (steps_->isReplaying() || steps_->registering.empty() ? 0 : 1);
}

UndoManager::Targets UndoManager::dropLastStep()
{
    endTurn();
    const Step dropped = std::move(steps_->toUndo.back());
    steps_->toUndo.pop_back();
    Targets targets;
    std::ranges::transform(dropped, std::back_inserter(targets), &Action::target);
    return targets;
}

bool UndoManager::canUndo() const { return stepCount() > 0; }

bool UndoManager::canRedo() const { return !steps_->toRedo.empty(); }

bool UndoManager::isUndoing() const { return steps_->isUndoing; }

bool UndoManager::isRedoing() const { return steps_->isRedoing; }

void UndoManager::undo() { replay(true); }

void UndoManager::redo() { replay(false); }

void UndoManager::replay(bool isUndo)
{
    endTurn();
    auto &from = isUndo ? steps_->toUndo : steps_->toRedo;
    auto &to = isUndo ? steps_->toRedo : steps_->toUndo;
    if (steps_->isReplaying() || from.empty())
        return;

    steps_->replaying = std::move(from.back());
    from.pop_back();
    (isUndo ? steps_->isUndoing : steps_->isRedoing) = true;
    Targets targets;
    while (!steps_->replaying.empty()) {
        const Action action = std::move(steps_->replaying.back());
        steps_->replaying.pop_back();
        action.run();
        targets.push_back(action.target);
    }
    if (!steps_->registering.empty())
        to.push_back(std::exchange(steps_->registering, {}));
    steps_->isUndoing = steps_->isRedoing = false;
    post(UndoManagerDidReplay, this, {{UndoManagerTargetsKey, QVariant::fromValue(targets)}});
}

void UndoManager::removeAllActions()
{
    const std::vector<Step> dropped[] = {std::exchange(steps_->toUndo, {}),
                                         std::exchange(steps_->toRedo, {})};
    const Step droppedNow[] = {std::exchange(steps_->registering, {}), std::exchange(steps_->replaying, {})};
}

void UndoManager::removeAllActionsWithTarget(const Object *target)
{
    Step dropped;
    const auto removeFrom = [&](Step &step) {
        const auto first = std::stable_partition(
            step.begin(), step.end(), [&](const Action &action) { return action.target.get() != target; });
        std::move(first, step.end(), std::back_inserter(dropped));
        step.erase(first, step.end());
        return step.empty();
    };
    std::erase_if(steps_->toUndo, removeFrom);
    std::erase_if(steps_->toRedo, removeFrom);
    removeFrom(steps_->registering);
    removeFrom(steps_->replaying);
}

} // namespace Platform

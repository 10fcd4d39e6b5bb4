#pragma once

#include "Platform/Notifications.h"

#include <functional>

namespace Platform
{

/// Posted by a manager that has undone or redone a step. The info holds the objects that this changed, as
/// `UndoManager::Targets`.
extern const NotificationName UndoManagerDidReplay;
inline const QString UndoManagerTargetsKey = "Targets";

/// Undo and redo in steps. All that is registered in one turn of the main loop forms one step. What is
/// registered while undoing becomes the redo, and a new edit clears the redo.
class UndoManager : public Object
{
public:
    static const Class classObject;
    const Class &classOf() const override { return classObject; }

    using Targets = std::vector<std::shared_ptr<Object>>;

    UndoManager();
    ~UndoManager() override;

    /// `operation` names what the action does. The target is kept alive until the action goes.
    virtual void registerUndo(const std::shared_ptr<Object> &target, const char *operation,
                              std::function<void()> action);

    bool canUndo() const;
    bool canRedo() const;
    virtual void undo();
    virtual void redo();
    bool isUndoing() const;
    bool isRedoing() const;
    /// How many steps can be undone, with the one that is being registered.
    size_t stepCount() const;

    void removeAllActions();
    /// Drops the target's actions from every step. Steps that lose their last action go.
    void removeAllActionsWithTarget(const Object *target);

    /// Ends the step that is being registered, as the end of the main loop's turn does.
    void endTurn();

protected:
    /// What is registered in the rest of this turn joins the last step.
    void reopenLastStep();
    /// For edits that came to nothing. Answers whom they were to change.
    Targets dropLastStep();

private:
    struct Steps;
    void replay(bool isUndo);

    std::unique_ptr<Steps> steps_;
};

} // namespace Platform

#pragma once

#include "Programming/Output/OutputElement.h"

/// Presses, releases or clicks a mouse button when its input turns ON, and again when it turns OFF.
class MouseButtonElement : public OutputElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    enum Action { ButtonDown, ButtonUp, SingleClick, DoubleClick, TripleClick, None };

    QStringList settingsLines() const override;

protected:
    bool needsTimeAfter() const override { return true; }
    void buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const override;
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    TaskLists taskListsOfAction(qint32 action) const;
    /// Whether it presses a button that the user needs to work in the editor.
    QVariant hasMouseDownAction() const;

    qint32 button_ = 0;
    qint32 onAction_ = ButtonDown;
    qint32 offAction_ = ButtonUp;
};

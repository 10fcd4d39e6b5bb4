#pragma once

#include "Programming/Output/OutputElement.h"

/// Turns a scroll wheel by a distance each time its input turns ON.
class ScrollWheelElement : public OutputElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    enum Index { Vertical, Horizontal, Third };
    enum Direction { Up, Down }; ///< of the horizontal wheel left and right

    QStringList settingsLines() const override;

protected:
    void buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const override;
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];

    qint32 index_ = Vertical;
    qint32 direction_ = Up;
    qint32 movement_ = 1;
};

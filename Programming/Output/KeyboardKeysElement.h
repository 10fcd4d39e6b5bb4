#pragma once

#include "Programming/Output/TimedOutputElement.h"

/// Presses and releases keys one by one when its input turns ON, and others when it turns OFF.
class KeyboardKeysElement : public TimedOutputElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    QStringList settingsLines() const override;

protected:
    void buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const override;
    void updateImageBuilder(ElementImageBuilder &builder) const override;
    TaskLists taskListsPressing(const QVariantList &keys) const;

    /// Packed key events.
    QVariantList trueKeys_;
    QVariantList falseKeys_;

private:
    static const Setting settings[];
};

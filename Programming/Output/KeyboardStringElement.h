#pragma once

#include "Programming/Output/TimedOutputElement.h"

/// Types a text when its input turns ON, and another when it turns OFF.
class KeyboardStringElement : public TimedOutputElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    QStringList settingsLines() const override
    {
        return typingLines(
            {"ON Text: %@", "OFF Text: %@", "Speed: %@ characters per second", "Speed: As fast as possible"},
            trueText_, falseText_);
    }

protected:
    void buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const override;
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    TaskLists taskListsTyping(const QString &text) const;

    QString trueText_;
    QString falseText_;
};

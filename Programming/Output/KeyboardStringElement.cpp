#include "Programming/Output/KeyboardStringElement.h"

#include "Output/KeyboardLayout/KeyboardLayoutController.h"

#include <cmath>

using namespace Platform;

const NotificationName KeyboardStringElementChanged{"KeyboardStringElementChanged"};

const Setting KeyboardStringElement::settings[] = {
    {.key = "True Text", .field = &KeyboardStringElement::trueText_, .touches = Face | Effect},
    {.key = "False Text", .field = &KeyboardStringElement::falseText_, .touches = Face | Effect},
};

const ElementClass KeyboardStringElement::classObject{"KeyboardStringElement",
                                                      TimedOutputElement::classObject,
                                                      makeElement<KeyboardStringElement>,
                                                      {.type = "Keyboard String",
                                                       .name = "Text",
                                                       .icon = "ElementIcon/KeyboardString",

                                                       .settings = settings,
                                                       .changed = &KeyboardStringElementChanged}};

KeyboardStringElement::KeyboardStringElement()
{
    observations_.observe(KeyboardLayoutControllerKeyboardLayoutChanged,
                          [this](const Notification &) { rebuildTaskLists(); });
}

void KeyboardStringElement::buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const
{
    onTaskList = taskListsTyping(trueText_);
    offTaskList = taskListsTyping(falseText_);
}

OutputElement::TaskLists KeyboardStringElement::taskListsTyping(const QString &text) const
{
    const auto pause = quint32(std::lround(millisecondsPerKey()));
    TaskLists taskLists;
    for (QByteArray &records : KeyboardLayoutController::characterTaskDataFromString(text)) {
        if (records.isEmpty())
            continue;
        if (pause)
            records += TaskRecord(TaskType::Delay, {pause}).bytes();
        if (taskLists.empty() || taskLists.back().bytesAvailable() < records.size())
            taskLists.emplace_back();
        taskLists.back().addKeyboardData(records);
    }
    return taskLists;
}

void KeyboardStringElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    TimedOutputElement::updateImageBuilder(builder);
    const QString text = (trueText_.isEmpty() ? falseText_ : trueText_).simplified();
    if (!text.isEmpty())
        builder.backgroundPrimaryValue = text;
}

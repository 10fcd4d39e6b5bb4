#include "Programming/Output/KeyboardStringElement.h"

#include "Output/KeyboardLayout/KeyboardLayoutController.h"
#include "Platform/Machine.h"

#include <algorithm>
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

void KeyboardStringElement::buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const
{
    onTaskList = taskListsTyping(trueText_);
    offTaskList = taskListsTyping(falseText_);
}

OutputElement::TaskLists KeyboardStringElement::taskListsTyping(const QString &text) const
{
    if (text.isEmpty())
        return {};
    // Short texts are kept ready, so that typing them needs no memory.
    constexpr qsizetype mostCharactersReady = 50;
    const double least = text.size() > 1 ? 1000 * Machine::current().desktop().secondsPerLetter() : 0;
    const auto pause = quint32(std::lround(std::max(least, millisecondsPerKey())));
    CorvaneTask taskList;
    if (text.size() > mostCharactersReady || pause)
        taskList.setText({text, pause});
    else
        taskList.addKeyboardData(KeyboardLayoutController::characterTaskDataFromString(text).join(),
                                 KeyboardLayoutController::characterTaskDataFromString(text, true).join());
    return {taskList};
}

void KeyboardStringElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    TimedOutputElement::updateImageBuilder(builder);
    constexpr qsizetype mostShown = 1000;
    const QString text = (trueText_.isEmpty() ? falseText_ : trueText_).left(mostShown).simplified();
    if (!text.isEmpty())
        builder.backgroundPrimaryValue = text;
}

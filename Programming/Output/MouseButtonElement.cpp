#include "Programming/Output/MouseButtonElement.h"

#include "Basics/Localizers.h"
#include "Basics/ProgramRole.h"
#include "Platform/TextFormat.h"

using namespace Platform;

const NotificationName MouseButtonElementChanged{"MouseButtonElementChanged"};

const Setting MouseButtonElement::settings[] = {
    {.key = "Button",
     .field = &MouseButtonElement::button_,
     .minimum = Limit{0},
     .maximum = Limit{31},
     .touches = Face | Effect},
    {.key = "Action",
     .field = &MouseButtonElement::onAction_,
     .minimum = Limit{ButtonDown},
     .maximum = Limit{None},
     .touches = Face | Effect},
    {.key = "OffAction",
     .field = &MouseButtonElement::offAction_,
     .minimum = Limit{ButtonDown},
     .maximum = Limit{None},
     .touches = Face | Effect},
    {.property = "HasMouseDownAction", .field = {&MouseButtonElement::hasMouseDownAction}},
};

const ElementClass MouseButtonElement::classObject{"MouseButtonElement",
                                                   OutputElement::classObject,
                                                   makeElement<MouseButtonElement>,
                                                   {.type = "Mouse Button",
                                                    .name = 268,
                                                    .icon = "ElementIcon/MouseButton",
                                                    .colors = BlockColors::Output,
                                                    .settings = settings,
                                                    .changed = &MouseButtonElementChanged}};

namespace
{

constexpr int buttonsWithNames = 3;

struct ActionTexts {
    int face;
    int toolTip;
};
constexpr ActionTexts textsOfActions[] = {{149, 445}, {150, 446}, {151, 447},
                                          {152, 448}, {153, 449}, {148, 444}};

} // namespace

QVariant MouseButtonElement::hasMouseDownAction() const
{
    return button_ < buttonsWithNames && (onAction_ == ButtonDown || offAction_ == ButtonDown);
}

void MouseButtonElement::buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const
{
    onTaskList = taskListsOfAction(onAction_);
    offTaskList = taskListsOfAction(offAction_);
}

OutputElement::TaskLists MouseButtonElement::taskListsOfAction(qint32 action) const
{
    // In the editor a button that stays down would keep the user from changing that.
    if (action == None ||
        (action == ButtonDown && button_ < buttonsWithNames && programRole() == ProgramRole::Editor))
        return {};
    CorvaneTask taskList;
    const auto add = [&](quint16 release) {
        taskList.addDesktopTask(MouseButtonTask{release, quint16(button_)});
    };
    if (action == ButtonDown || action == ButtonUp)
        add(action == ButtonUp);
    for (int click = SingleClick; click <= action; ++click) {
        add(false);
        add(true);
    }
    return {taskList};
}

void MouseButtonElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    static constexpr int namesOfButtons[buttonsWithNames] = {154, 156, 155};
    builder.backgroundPrimaryValue = button_ < buttonsWithNames
                                         ? ElementLocalizer::stringWithIndex(namesOfButtons[button_])
                                         : formatted(ElementLocalizer::stringWithIndex(147), button_ + 1);
    builder.backgroundTertiaryValue = ElementLocalizer::stringWithIndex(textsOfActions[onAction_].face) +
                                      " / " +
                                      ElementLocalizer::stringWithIndex(textsOfActions[offAction_].face);
}

QStringList MouseButtonElement::settingsLines() const
{
    const auto line = [](int row, qint32 action) {
        return formatted(ToolTipLocalizer::stringWithIndex(row),
                         ToolTipLocalizer::stringWithIndex(textsOfActions[action].toolTip));
    };
    return OutputElement::settingsLines()
           << (button_ < buttonsWithNames ? ToolTipLocalizer::stringWithIndex(438 + button_)
                                          : formatted(ToolTipLocalizer::stringWithIndex(441), button_ + 1))
           << line(443, onAction_) << line(442, offAction_);
}

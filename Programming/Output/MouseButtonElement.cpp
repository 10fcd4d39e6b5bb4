#include "Programming/Output/MouseButtonElement.h"

#include "Basics/Localizers.h"
#include "Basics/ProgramRole.h"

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
                                                    .name = "Mouse Button",
                                                    .icon = "ElementIcon/MouseButton",
                                                    .settings = settings,
                                                    .changed = &MouseButtonElementChanged}};

namespace
{

constexpr int buttonsWithNames = 3;

struct ActionTexts {
    KnownText face;
    KnownText toolTip;
};
constexpr ActionTexts textsOfActions[] = {
    {"Down", "Button Down"},    {"Up", "Button Up"},        {"Single", "Single Click"},
    {"Double", "Double Click"}, {"Triple", "Triple Click"}, {"None", "None"},
};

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
        if (click > SingleClick)
            taskList.addPauseForGames();
        add(false);
        taskList.addPauseForGames();
        add(true);
    }
    return {taskList};
}

void MouseButtonElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    static constexpr KnownText namesOfButtons[buttonsWithNames] = {"Left Button", "Right Button",
                                                                   "Middle Button"};
    builder.backgroundPrimaryValue = button_ < buttonsWithNames ? localized(namesOfButtons[button_])
                                                                : localized("Button %lu", button_ + 1);
    builder.backgroundTertiaryValue =
        localized(textsOfActions[onAction_].face) + " / " + localized(textsOfActions[offAction_].face);
}

QStringList MouseButtonElement::settingsLines() const
{
    static constexpr KnownText buttons[buttonsWithNames] = {"Button: Left Button", "Button: Right Button",
                                                            "Button: Middle Button"};
    return OutputElement::settingsLines()
           << (button_ < buttonsWithNames ? localized(buttons[button_])
                                          : localized("Button: #%lu", button_ + 1))
           << localized("ON Action: %@", localized(textsOfActions[onAction_].toolTip))
           << localized("OFF Action: %@", localized(textsOfActions[offAction_].toolTip));
}

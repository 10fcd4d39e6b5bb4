#include "Editor/Inspector/Panels/Panels.h"
#include "Editor/Inspector/Panels/SoundMenu.h"

namespace Inspector
{

namespace
{

std::vector<Choice> mouseButtons(const Values &)
{
    std::vector<Choice> choices{{0, "Left Button"}, {1, "Right Button"}, {2, "Middle Button"}};
    for (int button = 3; button < 32; ++button)
        choices.push_back({.value = button, .argument = localized("Button %lu", button + 1)});
    return choices;
}

std::vector<Choice> wheelDirections(const Values &values)
{
    if (values.value("Wheel Index").toInt() == 1)
        return {{0, "Left Direction"}, {1, "Right Direction"}};
    return {{0, "Up Direction"}, {1, "Down Direction"}};
}

QString mouseDownNote(const Values &values)
{
    if (!values.value("HasMouseDownAction", true).toBool())
        return {};
    return localized(
        "The left, right and middle buttons are held down only by the helper, not while this editor runs.");
}

} // namespace

std::vector<Panel> outputPanels()
{
    const PopUp mouseAction{{{5, "None"},
                             {0, "Button Down"},
                             {1, "Button Up"},
                             {2, "Single Click"},
                             {3, "Double Click"},
                             {4, "Triple Click"}}};
    const PopUp sound{SoundMenu::choices, SoundMenu::itemFor, SoundMenu::play};
    return {
        {"MouseButtonPropertiesController",
         {"MouseButtonElement"},
         {{"Button", "Button", PopUp{mouseButtons}, "The building block will simulate this button"},
          {"ON Action", "Action", mouseAction,
           "The building block will perform this action when the input turns ON"},
          {"OFF Action", "OffAction", mouseAction,
           "The building block will perform this action when the input turns OFF"},
          {{}, nullptr, Remark{mouseDownNote}}}},
        {"ScrollWheelPropertiesController",
         {"ScrollWheelElement"},
         {{"Wheel", "Wheel Index", RadioButtons{{{0, "Vertical Wheel"}, {1, "Horizontal Wheel"}}},
           "The building block will simulate this scroll wheel"},
          {"Direction", "Wheel Direction", RadioButtons{wheelDirections},
           "The building block will turn the scroll wheel in this direction"},
          {"Distance", "Movement", NumberField{Number::Integer},
           "The building block will turn the scroll wheel this distance each time the input turns ON"}}},
        {"BeepPropertiesController",
         {"BeepElement"},
         {{"ON Sound", "OnSoundURL", sound, "This sound will play when the building block input turns ON"},
          {"OFF Sound", "OffSoundURL", sound,
           "This sound will play when the building block input turns OFF"}}},
    };
}

} // namespace Inspector

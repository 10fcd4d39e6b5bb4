#include "Editor/Inspector/Panels/Panels.h"
#include "Editor/Inspector/Panels/SoundMenu.h"
#include "Programming/Output/MouseButtonElement.h"
#include "Programming/Output/ScrollWheelElement.h"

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
    if (values.value("Wheel Index").toInt() == ScrollWheelElement::Horizontal)
        return {{stored(ScrollWheelElement::Up), "Left Direction"},
                {stored(ScrollWheelElement::Down), "Right Direction"}};
    return {{stored(ScrollWheelElement::Up), "Up Direction"},
            {stored(ScrollWheelElement::Down), "Down Direction"}};
}

QString mouseDownNote(const Values &values)
{
    if (!values.value("HasMouseDownAction", true).toBool())
        return {};
    return localized(
        "The left, right and middle buttons are held down only by the helper, not while this editor runs. "
        "For clicks choose \"Single Click\".");
}

} // namespace

std::vector<Panel> outputPanels()
{
    const PopUp mouseAction{{{stored(MouseButtonElement::None), "None"},
                             {stored(MouseButtonElement::ButtonDown), "Button Down"},
                             {stored(MouseButtonElement::ButtonUp), "Button Up"},
                             {stored(MouseButtonElement::SingleClick), "Single Click"},
                             {stored(MouseButtonElement::DoubleClick), "Double Click"},
                             {stored(MouseButtonElement::TripleClick), "Triple Click"}}};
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
         {{"Wheel", "Wheel Index",
           RadioButtons{{{stored(ScrollWheelElement::Vertical), "Vertical Wheel"},
                         {stored(ScrollWheelElement::Horizontal), "Horizontal Wheel"}}},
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

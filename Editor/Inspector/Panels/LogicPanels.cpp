#include "Editor/Inspector/Panels/Panels.h"

namespace Inspector
{

namespace
{

Control gateBehavior()
{
    return {
        "Gate OFF", "HasOffValue",
        RadioButtons{
            {{false, "Hold Value",
              "When selected, the output value will hold its current value when the Gate input turns OFF"},
             {true, "Change Value",
              "When selected, the output value will change to the specified value when the Gate input turns "
              "OFF"}}}};
}

} // namespace

std::vector<Panel> logicPanels()
{
    return {
        {.name = "LogicElementPropertiesController",
         .classes = {"LogicANDElement", "LogicORElement", "LogicXORElement", "LogicNOTElement"},
         .controls = {{"Inputs", "Input Count", PopUp{inputCounts(2, 5)},
                       "The number of inputs to the building block"}},
         .mixedHelp = "LogicElement",
         .withoutControls = "LogicNOTElement"},
        {"ToggleElementPropertiesController",
         {"ToggleElement"},
         {{"Reset Value", "InitialValue", offOrOn(),
           "When the RESET input is ON, the output will be equal to this value"},
          resetInput()}},
        {"BooleanLatchElementPropertiesController",
         {"BooleanLatchElement"},
         {{"Initial Value", "InitialValue", offOrOn(), "The initial output value of the building block"},
          resetInput()}},
        {"GateElementPropertiesController",
         {"BooleanGateElement"},
         {gateBehavior(), {"Value", "OffValue", offOrOn(), "Output value", isOn("HasOffValue")}}},
        {"IntegerGateElementPropertiesController",
         {"IntegerGateElement"},
         {gateBehavior(), {"Value", "OffValue", elementValue, "Output value", isOn("HasOffValue")}}},
        {"BooleanMuxPropertiesController", {"BooleanMuxElement"}},
        {"IntegerMuxPropertiesController", {"IntegerMuxElement"}},
        {"ViewHatButtonsPropertiesController", {"ViewHatButtonsElement"}},
    };
}

} // namespace Inspector

#include "Editor/Shared/BlockCatalogue.h"

#include "Basics/CorvaneResources.h"
#include "Platform/Log.h"
#include "Programming/Page/ActionElement.h"

namespace BlockCatalogue
{

const std::vector<Category> &categories()
{
    static constexpr Values onOff{ConnectionType::Binary, {{0, 1}}};
    static constexpr Values number{ConnectionType::Integer};
    static const std::vector<Category> table{
        {"Device", 0, {{"DeviceElement"}, {"ButtonGroupElement"}, {"ButtonElement"}, {"AxisElement"}}},
        {"Output",
         2,
         {{"KeyboardStringElement", "Text",
           "The Text building block uses Gantrix's virtual keyboard to generate text.  Most applications "
           "will "
           "receive the text as though it had been typed on a physical keyboard.",
           onOff},
          {"SingleKeyElement", "Single Key",
           "The Single Key building block uses Gantrix's virtual keyboard to simulate a specific keyboard "
           "key.  Applications will respond to the key as though it had been pressed on a physical keyboard.",
           onOff},
          {"KeyboardKeysElement", "Keystrokes",
           "The Keystrokes building block uses Gantrix's virtual keyboard to generate individual keystrokes. "
           " "
           "It can be configured to produce keyboard activity in situations where the Single Key or Text "
           "building blocks do not provide enough flexibility.  Most applications will respond to the "
           "keystrokes as though they had been generated on a physical keyboard.",
           onOff},
          {"CursorElement", "Cursor",
           "The Cursor building block moves the on-screen cursor.  It can move the cursor to a specific "
           "position on the screen, a position relative to a corner of the front window, or a position "
           "relative to the cursor's current location.",
           onOff},
          {"MouseButtonElement", "Mouse Button",
           "The Mouse Button building block uses Gantrix's virtual mouse to simulate a specific mouse "
           "button.  "
           "Applications will respond to the mouse button as though it had been pressed on a physical mouse.",
           onOff},
          {"ScrollWheelElement", "Scroll Wheel",
           "The Scroll Wheel building block uses Gantrix's virtual mouse to simulate a scroll wheel.  "
           "Applications will respond to the scroll wheel as though it had been turned on a physical mouse.",
           onOff},
          {"BeepElement", "Beep", "The Beep building block plays a system sound.", onOff}}},
        {"Script",
         3,
         {{"AppleScriptElement", "Script",
           "The Script building block runs a script when its input turns ON.  Its output turns ON after the "
           "script has completed.",
           onOff},
          {"IntegerAppleScriptElement", "Script (Number)",
           "The Script (Number) building block runs a script when its input turns ON.  After the script "
           "completes, the output will be set to the last line that the script prints if that is a number.",
           number},
          {"BooleanAppleScriptElement", "Script (ON/OFF)",
           "The Script (ON/OFF) building block runs a script when its input turns ON.  Its output turns ON "
           "only if the script prints true, or a number other than 0, as its last line.",
           onOff}}},
        {"Logic",
         4,
         {{"LogicANDElement", "AND",
           "The AND building block calculates its output value by combining its input values using AND "
           "logic. "
           " The output will be set to ON only if all connected inputs are ON.  Inputs that are not "
           "connected "
           "are ignored.",
           onOff},
          {"LogicNOTElement", "NOT",
           "The NOT building block calculates its output value by reversing the value of its input.  The "
           "output will be set to ON if the input is OFF.",
           onOff},
          {"LogicORElement", "OR",
           "The OR building block calculates its output value by combining its input values using OR logic.  "
           "The output will be set to ON if one or more of the connected inputs are ON.  Inputs that are not "
           "connected are ignored.",
           onOff},
          {"LogicXORElement", "XOR",
           "The XOR building block calculates its output value by combining its input values using XOR "
           "(eXclusive OR) logic.  The output will be set to ON if exactly one of the connected inputs is "
           "ON. "
           " Inputs that are not connected are ignored.",
           onOff},
          {"BooleanGateElement", "ON/OFF Gate",
           "The ON/OFF Gate building block sets its output value equal to its input value only when its "
           "\"GATE\" input is ON.  When the \"GATE\" input turns OFF, its output can retain its current "
           "value "
           "or use a pre-determined value.",
           onOff},
          {"BooleanLatchElement", "ON/OFF Latch",
           "The ON/OFF Latch building block turns its output value ON when its \"ON\" input turns ON, and "
           "turns its output OFF when its \"OFF\" input turns ON.  When both inputs are OFF, the output "
           "retains its current value.",
           onOff},
          {"BooleanGroupElement", "ON/OFF Group",
           "The ON/OFF Group building block turns its output ON when its input turns ON.  It turns its "
           "output "
           "OFF when any other member of the same group turns its output ON.",
           onOff},
          {"BooleanMuxElement", "1:2 Selector",
           "The 1:2 Selector building block sets its output to either the value of its \"ON\" input or its "
           "\"OFF\" input.  When the \"SEL\" input is ON, the output value will be set to the current value "
           "of "
           "the \"ON\" input.  When the \"SEL\" input is OFF, the output value will be set to the current "
           "value of the \"OFF\" input.",
           onOff},
          {"ToggleElement", "Toggle",
           "The Toggle building block changes its output value (from OFF to ON, or from ON to OFF) each time "
           "its input turns ON.",
           onOff}}},
        {"Basic Math",
         5,
         {{"IntegerSumElement", "Addition",
           "The Addition building block calculates its output value by adding the values of each of its "
           "inputs and an optional constant value.",
           number},
          {"IntegerDifferenceElement", "Subtraction",
           "The Subtraction building block calculates its output value by subtracting a constant value from "
           "the value of its \"#\" input, or by subtracting the value of its \"-\" input from the value of "
           "its \"#\" input.",
           number},
          {"IntegerProductElement", "Multiplication",
           "The Multiplication building block calculates its output value by multiplying the values of each "
           "of its inputs and an optional constant value.",
           number},
          {"IntegerQuotientElement", "Division",
           "The Division building block divides its \"#\" input by a constant, by its \"÷\" input, or by "
           "both.",
           number},
          {"IntegerRemainderElement", "Remainder",
           "The Remainder building block divides its \"#\" input by a constant, by its \"÷\" input, or by "
           "both.  Its output is the remainder.",
           number},
          {"ComparatorElement", "Comparator",
           "The Comparator building block turns its output ON or OFF based on how its two input values "
           "compare "
           "to each other using one of the following mathematical comparisons: greater than, greater than or "
           "equal to, equal to, less than or equal to, or less than.",
           onOff}}},
        {"Calculations",
         6,
         {{"AbsoluteValueElement", "Absolute Value",
           "The Absolute Value building block sets its output to the absolute value of its input.", number},
          {"AccumulatorElement", "Accumulator",
           "The Accumulator building block keeps a running total of the input values that it receives.  Its "
           "output remains at its initial value while its \"RESET\" input is ON.",
           number},
          {"AxisCalibElement", "Axis Calibration",
           "The Axis Calibration building block interpolates a value from an input range to an output range. "
           " "
           "It can be configured with center and deadband numbers to adjust values that are generated by a "
           "joystick or gamepad axis.",
           number},
          {"IntegerConstantElement", "Constant Number",
           "The Constant Number building block sets its output to a specific number value.", number},
          {"CounterElement", "Counter",
           "The Counter building block increments or decrements its output value when its \"+\" or \"-\" "
           "input "
           "turns ON.  Its output will remain at the block's \"Initial\" value while the \"RESET\" input is "
           "ON.",
           number},
          {"IntegerCalcDeltaElement", "Delta (Number)",
           "The Delta (Number) building block sets its output to the difference between the current value of "
           "its input and the previous value of its input.  The output will remain at \"0\" while the "
           "\"RESET\" input is ON.",
           number},
          {"IntegerDeltaElement", "Delta (Strobe)",
           "The Delta (Strobe) building block pulses its output ON/OFF once each time its input has changed "
           "by the delta.",
           onOff},
          {"NumberExchangeElement", "Number Exchange",
           "The Number Exchange building block replaces a number value with a different number value.  "
           "Values "
           "that are not replaced are passed to the building block's output unchanged.",
           number},
          {"IntegerGateElement", "Number Gate",
           "The Number Gate building block sets its output value equal to its input value when its \"GATE\" "
           "input is ON.  When the \"GATE\" input turns OFF, its output can retain its current value or use "
           "a "
           "pre-determined value.",
           number},
          {"RandomNumberElement", "Random Number",
           "The Random Number building block generates a random number value.", number},
          {"AxisLimitElement", "Range",
           "The Range building block converts a Number value into an ON/OFF value by turning its output ON "
           "when its input value is within a particular range of values.",
           onOff},
          {"IntegerMuxElement", "1:2 Selector",
           "The 1:2 Selector building block sets its output to either the value of its \"ON\" input or its "
           "\"OFF\" input.  When the \"SEL\" input is ON, the output value will be set to the current value "
           "of the \"ON\" input.  When the \"SEL\" input is OFF, the output value will be set to the current "
           "value of the \"OFF\" input.",
           number},
          {"ValueSelectorElement", "Value Selector",
           "The Value Selector building block turns its output ON when its input is equal to one of a "
           "pre-determined set of values.",
           onOff},
          {"ViewHatButtonsElement",
           "View Hatswitch Setup",
           "The View Hatswitch Setup building block generates values that mimic a joystick/gamepad hatswitch "
           "control.",
           {ConnectionType::Integer, {{0, 8}}}}}},
        {"Timers",
         7,
         {{"RepeaterElement", "Auto-Repeater",
           "The Auto-Repeater building block turns its output ON and OFF at a pre-determined rate.", onOff},
          {"DelayElement", "Delay",
           "The Delay building block inserts a delay between the time when its input turns ON and when it "
           "turns its output ON.  Its output turns OFF immediately when its input turns OFF.",
           onOff},
          {"DwellElement", "Dwell",
           "The Dwell building block inserts a delay between the time when its input turns OFF and when it "
           "turns its output OFF.  Its output turns ON immediately when its input turns ON.",
           onOff},
          {"PulseElement", "Pulse",
           "The Pulse building block turns its output ON for a specific amount of time.", onOff},
          {"MultiClickElement", "Pulse Count",
           "The Pulse Count building block responds to repeated ON/OFF values.", onOff},
          {"RateElement", "Rate",
           "The Rate building block repeatedly turns its output ON and OFF.  It uses its input value as the "
           "rate at which it changes its output in terms of ON values per second.",
           onOff},
          {"StrobeElement", "Strobe",
           "The Strobe building block repeatedly turns its output ON and OFF at a pre-determined rate.  It "
           "uses its input value as the number of times to turn its output ON.",
           onOff}}},
        {"Extras",
         8,
         {{"ApplicationElement", "Application",
           "The output of the Application building block is ON while the applications are as you choose.  At "
           "first that means in front.  It can be configured to depend on the values of Modifier building "
           "blocks.",
           onOff},
          {"FinderElement", "File or Folder",
           "The File or Folder building block opens a file or folder using the default application or a "
           "user-selected application.",
           onOff},
          {"ModifierElement",
           "Modifier",
           "The Modifier building block defines a value that can be used in combination with other types of "
           "building blocks.",
           {.range = onOff.range}},
          {"PropertyElement", "Properties",
           "The Properties building block enables or disables portions of Gantrix programming.  This "
           "building "
           "block can be configured to enable or disable a Group, Page, Virtual Device or Driver "
           "Configuration.",
           onOff},
          {"SafetyElement", "Safety",
           "The Safety building block is used to disable Gantrix programming.\r\rConfiguring a Safety "
           "building block to disable Gantrix while experimenting with new programming is often a good idea.",
           onOff},
          {"URLElement", "URL",
           "The URL building block is used to open a web address using the default application or a "
           "user-selected application.",
           onOff}}},
    };
    return table;
}

const ElementClass *classNamed(const char *className)
{
    const Platform::Class *found =
        CorvaneResources::classObjectWithName(className, &ActionElement::classObject);
    if (!found)
        Platform::logFailed("menuClass != Nil", className);
    return static_cast<const ElementClass *>(found);
}

} // namespace BlockCatalogue

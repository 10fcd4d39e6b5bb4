#include "Editor/Forms/Panel.h"
#include "Editor/Inspector/Panels/CustomViews.h"
#include "Editor/Inspector/Panels/KeyViews.h"
#include "Editor/Inspector/Panels/SoundMenu.h"
#include "Programming/Tree/ElementCollection.h"

#include <cmath>

// A new panel is one entry in the list of its family, below: its name, its classes, and a row for each
// control with label, property, kind and tool tip. Its help stands in Basics/Texts/HelpTexts.h. The tests
// find it by themselves.

namespace Inspector
{

const Platform::NotificationName ChoicesChanged{"InspectorChoicesChanged"};

namespace
{

using Controls = std::vector<Control>;

Controls operator+(Controls first, const Controls &second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

constexpr NumberField seconds{Number::Hundredths, "s"};
constexpr NumberField elementValue{Number::ElementValue};

// Choices that are worked out

template <int fewest, int most>
std::vector<Choice> inputCounts(const Values &)
{
    std::vector<Choice> choices;
    for (int count = fewest; count <= most; ++count)
        choices.push_back({.value = count,
                           .argument = QString::number(count) + ' ' +
                                       (count == 1 ? localized("input") : localized("inputs"))});
    return choices;
}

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

std::vector<Choice> pulseCountEnds(const Values &values)
{
    if (!values.contains("ClickInterval"))
        return {{1, "turns OFF"},
                {2, "does not change for selected Time Interval"},
                {3, "remains ON for selected Time Interval"},
                {4, "remains OFF for selected Time Interval"}};
    const QString interval = textFromNumber(values["ClickInterval"].toDouble(), Number::Hundredths);
    return {{1, "turns OFF"},
            {2, "does not change for %@ s", {}, interval},
            {3, "remains ON for %@ s", {}, interval},
            {4, "remains OFF for %@ s", {}, interval}};
}

std::vector<Choice> deviceIndexes(const Values &values)
{
    std::vector<Choice> choices{{0, "All Devices"}};
    for (int index = 1; index <= 4; ++index)
        choices.push_back({index, "Device %@", {}, QString::number(index)});
    if (const qint64 index = values.value("MatchIndex").toLongLong(); index > 4)
        choices.push_back({index, "Device %@", {}, QString::number(index)});
    return choices;
}

// Remarks

QString missingTarget(const Values &values)
{
    if (!values.value("HasMissingTarget").toBool())
        return {};
    if (!values.contains("LastTargetName"))
        return localized(
            "This building block was previously configured to control an item that can no longer be found.");
    return localized("This building block was previously configured to control an item named \"%@\" that can "
                     "no longer be found.",
                     values["LastTargetName"].toString());
}

QString mouseDownNote(const Values &values)
{
    if (!values.value("HasMouseDownAction", true).toBool())
        return {};
    return localized(
        "The left, right and middle buttons are held down only by the helper, not while this editor runs.");
}

// Rows that several panels have

Controls constant(Number format, double whenEmptied)
{
    return {{{},
             "UseValueOffset",
             CheckBox{"Use a Constant"},
             "Enable to use a constant value in addition to the input values"},
            {"Constant", "ValueOffset", NumberField{format, {}, whenEmptied},
             "A constant value to be used in addition to the input values", "UseValueOffset"}};
}

Control resetInput()
{
    return {{},
            "HasResetInput",
            CheckBox{"RESET Input"},
            "Check this box to add a RESET input to the building block"};
}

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

PopUp offOrOn()
{
    return {{{0, "OFF"}, {1, "ON"}}, [](const QVariant &stored) { return QVariant(stored.toBool()); }};
}

Control enabled()
{
    return {{},
            "Enabled",
            CheckBox{"Enabled", int(EnabledState::Active), int(EnabledState::Disabled)},
            "Enable/disable the item"};
}

Controls collection() { return {{"Name", "Title", TextField::Title, "The name of the item"}, enabled()}; }

Control typingSpeed()
{
    return {"Speed", "Limit Key Speed", RadioButtons{{{false, "As Fast as Possible"}, {true, "Limited"}}},
            "If applications don't respond to text generated by Gantrix, try a slower rate"};
}

Control typingRate(KnownText label)
{
    return {label, "Keys Per Second", NumberField{Number::Decimal, "/ sec"},
            "The speed at which this building block will generate text", "Limit Key Speed"};
}

Control modifier(const char *property, KnownText title)
{
    return {{}, property, CheckBox{title}, "Select modifiers to combine with the key"};
}

// The families

std::vector<Panel> timingPanels()
{
    // The slider is even in the logarithm of the interval, from 5 s down to 0.15 s.
    const Slider interval{"Slower", "Faster", 1000 * std::log(100.0 / 3),
                          [](double time) { return time > 0 ? 1000 * std::log(5 / time) : HUGE_VAL; },
                          [](double position) { return 5 / std::exp(position / 1000); }};
    return {
        {"DelayPropertiesController",
         {"DelayElement"},
         {{"Duration", "Interval", seconds,
           "The output will turn ON this amount of time after the input turns ON"},
          {"OFF Action", "Cancel Action",
           RadioButtons{
               {{0, "Cancel Delay", "The delay will be canceled if the input turns OFF"},
                {1, "Continue Delay", "The delay will continue to run even if the input turns OFF"}}}}}},
        {"DwellPropertiesController",
         {"DwellElement"},
         {{"Duration", "DwellTime", seconds,
           "The output will remain ON for this amount of time after the input turns OFF"}}},
        {"PulsePropertiesController",
         {"PulseElement"},
         {{"Duration", "PulseWidth", NumberField{Number::Decimal, "s"},
           "The output will remain ON for this amount of time after the input turns ON"},
          {"Trigger", "PulseAll",
           RadioButtons{
               {{false, "OFF to ON Change",
                 "The pulse will begin only when the input changes from OFF to ON"},
                {true, "Any ON Update", "The pulse will begin any time the input updates and is ON"}}}}}},
        {"StrobePropertiesController",
         {"StrobeElement"},
         {{"Rate", "StrobesPerSecond", NumberField{Number::Hundredths, "/ sec"},
           "The rate at which the output will turn ON and OFF"},
          {{},
           "StrobeElement_ReportAll",
           CheckBox{"Report New Values Only", false, true},
           "Report each time the input updates or just when the input value changes"}}},
        {"RepeaterPropertiesController",
         {"RepeaterElement"},
         {{"Rate", "RepeaterElementProperty_RepeaterMagnitude", NumberField{Number::Hundredths},
           "The rate at which the output will turn ON then OFF"},
          {"Unit", "RepeaterElementProperty_DisplaySecondsPerRepeat",
           PopUp{.choices = {{false, "repeats / second"}, {true, "seconds / repeat"}}, .isUnit = true}}}},
        {"RatePropertiesController", {"RateElement"}},
        {"MultiClickPropertiesController",
         {"MultiClickElement"},
         {{{}, nullptr, Tab{"Turn ON"}},
          {"Pulse Count", "ClickCount", NumberField{Number::Count},
           "The output will turn ON after this number of pulses"},
          {"Time Interval", "ClickInterval", NumberField{Number::Hundredths, "s", 0.15},
           "Maximum time allowed between pulses"},
          {{}, "ClickInterval", interval},
          {{}, nullptr, Tab{"Turn OFF"}},
          {"Turn OFF", "OffMode",
           RadioButtons{{{0, "Immediately", "Turn the output OFF immediately after it turns ON"},
                         {{}, "By the Input", "Turn the output OFF based on the input value"}}}},
          {"When the input", "OffMode", PopUp{pulseCountEnds}, {}, "OffMode"}}},
    };
}

std::vector<Panel> arithmeticPanels()
{
    const Controls inputs{
        {"Inputs", "Input Count", PopUp{inputCounts<1, 4>}, "The number of inputs to the building block"}};
    const Controls divisor{{{},
                            "Input Count",
                            CheckBox{"Divisor Input", 2, 1},
                            "Check to include a divisor input on the building block"}};
    const Controls rounding{{"Rounding", "Rounding",
                             RadioButtons{{{0, "Nearest",
                                            "Round the result to the nearest whole number\n\"0.5\" becomes "
                                            "\"1\"\n\"-0.5\" becomes \"-1\""},
                                           {1, "Up",
                                            "Round the result to the next higher whole number\n\"0.5\" "
                                            "becomes \"1\"\n\"-0.5\" becomes \"0\""},
                                           {2, "Down",
                                            "Round the result to the next lower whole number\n\"0.5\" "
                                            "becomes \"0\"\n\"-0.5\" becomes \"-1\""}}}}};
    return {
        {"IntegerSumPropertiesController", {"IntegerSumElement"}, inputs + constant(Number::Whole, 0)},
        {"IntegerDifferencePropertiesController",
         {"IntegerDifferenceElement"},
         Controls{{{},
                   "Input Count",
                   CheckBox{"Negative Input", 2, 1},
                   "Check to include a (-) input on the building block"}} +
             constant(Number::Whole, 0)},
        {"IntegerProductPropertiesController",
         {"IntegerProductElement"},
         inputs + constant(Number::Decimal, 1) + rounding},
        {"IntegerQuotientPropertiesController",
         {"IntegerQuotientElement"},
         divisor + constant(Number::Decimal, 1) + rounding},
        {"IntegerRemainderPropertiesController",
         {"IntegerRemainderElement"},
         divisor + constant(Number::Whole, 1) +
             Controls{{"Sign", "IntegerRemainderElementProperty_OutputSignType",
                       RadioButtons{
                           {{0, "Of the Dividend",
                             "When selected, the output value will have the same sign as the dividend"},
                            {1, "Of the Divisor",
                             "When selected, the output value will have the same sign as the divisor"}}}}}},
        {"ComparatorPropertiesController",
         {"ComparatorElement"},
         {{"Operator", "Operation",
           PopUp{{{0, "Greater Than"},
                  {1, "Greater Than or Equal To"},
                  {2, "Equal To"},
                  {3, "Less Than or Equal To"},
                  {4, "Less Than"}}},
           "The type of comparison that will be performed"},
          {{},
           "ReportAll",
           CheckBox{"Report New Values Only", false, true},
           "Report each time the input updates or just when the output value changes"}}},
        {"AbsoluteValuePropertiesController", {"AbsoluteValueElement"}},
    };
}

std::vector<Panel> numberPanels()
{
    const Controls limits{{"Minimum", "MinimumValue", elementValue, "The minimum count value"},
                          {"Maximum", "MaximumValue", elementValue, "The maximum count value"}};
    const Controls filters{
        {{}, "IgnoreZeroInputs", CheckBox{"Ignore Zero Input"}, "Ignore the input when it changes to zero"},
        {{}, "IgnoreBigDeltas", CheckBox{"Ignore Large Changes"}, "Ignore large input changes"},
        {"Large Change", "BigDelta", elementValue, "Ignore when the input changes by this amount or more",
         "IgnoreBigDeltas"}};
    return {
        {"IntegerConstantPropertiesController",
         {"IntegerConstantElement"},
         {{"ON Value", "OnValue", elementValue,
           "The output will be set to this value when the input is turned ON"},
          {"OFF Value", "OffValue", elementValue,
           "The output will be set to this value when the input is turned OFF"}}},
        {"CounterPropertiesController",
         {"CounterElement"},
         Controls{{"Increment", "Increment", elementValue,
                   "The output value will increment by this value each time the input turns ON"},
                  {"Initial Value", "InitialValue", elementValue, "The counter will begin at this value"}} +
             limits +
             Controls{{"At Limit", "LimitOption",
                       RadioButtons{{{0, "Remain",
                                      "When attempting to count beyond the final/initial number, the output "
                                      "will remain at the final/initial number"},
                                     {1, "Reset",
                                      "When attempting to count beyond the final/initial number, the output "
                                      "will reset to the initial/final number"},
                                     {2, "Roll Over",
                                      "When attempting to count beyond the final/initial number, the output "
                                      "will rollover to the other limit"}}}}}},
        {"AccumulatorPropertiesController",
         {"AccumulatorElement"},
         Controls{
             {"Initial Value", "InitialValue", elementValue, "The accumulator will begin at this value"}} +
             limits +
             Controls{{"At Limit", "LimitBehavior",
                       RadioButtons{{{0, "Remain",
                                      "When attempting to accumulate beyond the final/initial number, the "
                                      "output will remain at the final/initial number"},
                                     {1, "Reset",
                                      "When attempting to accumulate beyond the final/initial number, the "
                                      "output will reset to the initial/final number"},
                                     {2, "Roll Over",
                                      "When attempting to accumulate beyond the final/initial number, the "
                                      "output will rollover to the other limit"}}}},
                      resetInput()}},
        {"RandomNumberPropertiesController",
         {"RandomNumberElement"},
         {{"Minimum", "MinimumValue", elementValue,
           "This value is the smallest random number that will be generated"},
          {"Maximum", "MaximumValue", elementValue,
           "This value is the largest random number that will be generated"},
          {"OFF Action", "GenerateOffValue",
           RadioButtons{
               {{false, "Hold Value",
                 "The Random Element block will only generate a random number when its input turns ON"},
                {true, "New Number",
                 "The Random Element block will generate random numbers when its input turns ON or OFF"}}}},
          {{},
           "PreventsRepeats",
           CheckBox{"Prevent Repeated Values"},
           "Turn on this option to prevent the same value from appearing twice in a row"}}},
        {"IntegerDeltaPropertiesController",
         {"IntegerDeltaElement"},
         Controls{{"Delta", "Delta", elementValue,
                   "The output will strobe once each time the input changes by this amount"}} +
             filters},
        {"IntegerCalcDeltaPropertiesController", {"IntegerCalcDeltaElement"}, filters},
        {"NumberExchangePropertiesController",
         {"NumberExchangeElement"},
         {{"Exchanges", "ExchangeDict", Custom{CustomViews::exchangeTable},
           "Input values in the left column will be exchanged for values in the right column"}}},
    };
}

std::vector<Panel> logicPanels()
{
    return {
        {.name = "LogicElementPropertiesController",
         .classes = {"LogicANDElement", "LogicORElement", "LogicXORElement", "LogicNOTElement"},
         .controls = {{"Inputs", "Input Count", PopUp{inputCounts<2, 5>},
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
         {gateBehavior(), {"Value", "OffValue", offOrOn(), "Output value", "HasOffValue"}}},
        {"IntegerGateElementPropertiesController",
         {"IntegerGateElement"},
         {gateBehavior(), {"Value", "OffValue", elementValue, "Output value", "HasOffValue"}}},
        {"BooleanMuxPropertiesController", {"BooleanMuxElement"}},
        {"IntegerMuxPropertiesController", {"IntegerMuxElement"}},
        {"ViewHatButtonsPropertiesController", {"ViewHatButtonsElement"}},
    };
}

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
        {"KeyboardTextPropertiesController",
         {"KeyboardStringElement"},
         {{{}, nullptr, Tab{"Text"}},
          {"ON Text", "True Text", TextField::Lines,
           "This text will be generated when the building block's input turns ON"},
          {"OFF Text", "False Text", TextField::Lines,
           "This text will be generated when the building block's input turns OFF"},
          {{}, nullptr, Tab{"Speed"}},
          typingSpeed(),
          typingRate("Characters")}},
        {"KeyboardKeysPropertiesController",
         {"KeyboardKeysElement"},
         {{{}, nullptr, Tab{"Keys"}},
          {{}, "True Keys", Custom{KeyViews::keystrokes}},
          {{}, nullptr, Tab{"Speed"}},
          typingSpeed(),
          typingRate("Keys")}},
        {.name = "SingleKeyPropertiesController",
         .classes = {"SingleKeyElement"},
         .controls = {{{},
                       "TrueEventNumber",
                       Custom{KeyViews::singleKey},
                       "Drop a key here from the Keystrokes Palette window"},
                      modifier("ShiftModifier", "⇧ Shift"),
                      modifier("ControlModifier", "⌃ Control"),
                      modifier("OptionModifier", "⌥ Alt"),
                      modifier("CommandModifier", "⌘ Super"),
                      {"Behavior", "OneShot",
                       RadioButtons{
                           {{false, "Press and Hold", "Press the simulated key until the input turns OFF"},
                            {true, "One-Shot", "Press the simulated key and then immediately release it"}}}}},
         .captures = Captures::Keys},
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

std::vector<Panel> programmingPanels()
{
    const PopUp action{{{0, "Do Nothing"}, {1, "Enable"}, {2, "Disable"}, {3, "Toggle"}}};
    const auto reset = [](CorvaneElement &page) {
        static_cast<ElementCollection &>(page).resetChildValues();
    };
    return {
        {"ModifierPropertiesController",
         {"ModifierElement"},
         {{"Name", "Name", TextField::Line, "Name of the modifier"},
          {"Visibility", "Scope", RadioButtons{{{0, "All Pages"}, {1, "This Group"}, {2, "This Page"}}},
           "The pages on which this modifier will be available to other building blocks"}}},
        {"PropertyElementPropertiesController",
         {"PropertyElement"},
         {{{}, "Target", Custom{CustomViews::target}},
          {{}, nullptr, Remark{.text = missingTarget, .isAlert = true}},
          {"ON Action", "True Action", action,
           "This action will be performed when the building block's input turns ON"},
          {"OFF Action", "False Action", action,
           "This action will be performed when the building block's input turns OFF"}}},
        {"SafetyPropertiesController",
         {"SafetyElement"},
         {{"Action", "Action",
           RadioButtons{{{0, "Do Nothing"},
                         {1, "Master Disable"},
                         {2, "Reset Internal Keyboard"},
                         {3, "Reset Internal Mouse"}}},
           "This action is performed when the building block input turns ON"}}},
        {"PagePropertiesController",
         {"ElementPage"},
         collection() +
             Controls{{{},
                       "ResetBeforeEnable",
                       CheckBox{"Reset Before Enabling"},
                       "Reset building blocks before this page is enabled"},
                      {{},
                       "ResetBeforeDisable",
                       CheckBox{"Reset Before Disabling"},
                       "Reset building blocks before this page is disabled"},
                      {{}, nullptr, Button{"Reset Now", reset}, "Reset building blocks on this page"}}},
        {"GroupPropertiesController",
         {"ElementGroup"},
         collection() + Controls{{{},
                                  "ElementGroupProperty_ActivatesOnlyOneChild",
                                  CheckBox{"Activate Only One Item"},
                                  "Activate only the first enabled item"},
                                 {{},
                                  "ProcessInfoEnabled",
                                  CheckBox{"Depend on Applications"},
                                  "Activate items based on the currently running applications"}}},
        {"ConfigPropertiesController",
         {"ControllerPage"},
         collection() +
             Controls{
                 {"Apply To", "MatchIndex", PopUp{deviceIndexes},
                  "Apply this configuration to all devices of the same type, or to a particular device"}}},
        {"VirtualDevicePropertiesController",
         {"VirtualDevice"},
         {{"Name", "Name", TextField::Name, "The name of the item"}, enabled()}},
    };
}

/// These have no controls so far. They say which objects belong together, and what help a mix of them gets.
std::vector<Panel> otherPanels()
{
    const auto forControls = [](const char *name, const char *className, const char *mixedHelp = nullptr) {
        return Panel{
            .name = name, .classes = {className}, .mixedHelp = mixedHelp, .captures = Captures::Controls};
    };
    return {
        forControls("SimpleSourcePropertiesController", "SourceElement", "SourceElement"),
        forControls("VirtualSourcePropertiesController", "VirtualSourceElement", "VirtualSourceElement"),
        forControls("ButtonGroupPropertiesController", "ButtonGroupElement"),
        forControls("FeaturePropertiesController", "FeatureElement"),
        forControls("BooleanFeaturePropertiesController", "BooleanFeatureElement"),
        forControls("BooleanFeature_BlizzardMouse_DPISettingPropertiesController",
                    "BooleanFeatureElement_BlizzardMouse_DPISetting"),
        forControls("BooleanFeature_BlizzardMouse_LEDIntensityPropertiesController",
                    "BooleanFeatureElement_BlizzardMouse_LEDIntensity"),
        forControls("BooleanFeature_BlizzardMouse_PollingRatePropertiesController",
                    "BooleanFeatureElement_BlizzardMouse_PollingRate"),
        forControls("BooleanFeature_BlizzardMouse_PulseEffectPropertiesController",
                    "BooleanFeatureElement_BlizzardMouse_PulseEffect"),
        forControls("BooleanFeature_Orbweaver_BacklightsPropertiesController",
                    "BooleanFeatureElement_Orbweaver_Backlights"),
        forControls("BooleanFeature_Xkeys_BacklightsPropertiesController",
                    "BooleanFeatureElement_Xkeys_Backlights"),
        forControls("RGBFeaturePropertiesController", "RGBFeatureElement"),
        {"LEDPropertiesController", {"LEDElement"}},
        {"DevicePropertiesController", {"DeviceElement"}},
        {.name = "AppleScriptPropertiesController",
         .classes = {"AppleScriptElement"},
         .mixedHelp = "AppleScriptElement"},
        {"ApplicationPropertiesController", {"ApplicationElement"}},
        {"FinderPropertiesController", {"FinderElement"}},
        {"URLPropertiesController", {"URLElement"}},
        {"CursorPropertiesController", {"CursorElement"}},
        {"AxisCalibPropertiesController", {"AxisCalibElement"}},
        {"AxisLimitPropertiesController", {"AxisLimitElement"}},
        {"BooleanGroupPropertiesController", {"BooleanGroupElement"}},
        {"ValueSelectorPropertiesController", {"ValueSelectorElement"}},
    };
}

const Panel *panelOfClass(const Platform::Class *candidate)
{
    for (; candidate; candidate = candidate->base)
        for (const Panel &panel : panels())
            if (std::ranges::count(panel.classes, std::string_view(candidate->name)))
                return &panel;
    return nullptr;
}

} // namespace

const std::vector<Panel> &panels()
{
    static const std::vector<Panel> all = [] {
        std::vector<Panel> panels;
        for (const auto family : {timingPanels, arithmeticPanels, numberPanels, logicPanels, outputPanels,
                                  programmingPanels, otherPanels})
            std::ranges::move(family(), std::back_inserter(panels));
        return panels;
    }();
    return all;
}

const Panel *panelFor(const Elements &elements)
{
    const Panel *panel = elements.empty() ? nullptr : panelOfClass(&elements.front()->classOf());
    const auto hasIt = [&](const auto &element) { return panelOfClass(&element->classOf()) == panel; };
    return std::ranges::all_of(elements, hasIt) ? panel : nullptr;
}

} // namespace Inspector

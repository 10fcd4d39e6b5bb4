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
         {{"KeyboardStringElement", 125, onOff},
          {"SingleKeyElement", 236, onOff},
          {"KeyboardKeysElement", 121, onOff},
          {"CursorElement", 66, onOff},
          {"MouseButtonElement", 203, onOff},
          {"ScrollWheelElement", 232, onOff},
          {"BeepElement", 27, onOff}}},
        {"AppleScript",
         3,
         {{"AppleScriptElement", 14, onOff},
          {"IntegerAppleScriptElement", 88, number},
          {"BooleanAppleScriptElement", 35, onOff}}},
        {"Logic",
         4,
         {{"LogicANDElement", 134, onOff},
          {"LogicNOTElement", 137, onOff},
          {"LogicORElement", 140, onOff},
          {"LogicXORElement", 143, onOff},
          {"BooleanGateElement", 38, onOff},
          {"BooleanLatchElement", 43, onOff},
          {"BooleanGroupElement", 40, onOff},
          {"BooleanMuxElement", 46, onOff},
          {"ToggleElement", 246, onOff}}},
        {"Basic Math",
         5,
         {{"IntegerSumElement", 118, number},
          {"IntegerDifferenceElement", 100, number},
          {"IntegerProductElement", 109, number},
          {"IntegerQuotientElement", 112, number},
          {"IntegerRemainderElement", 115, number},
          {"ComparatorElement", 53, onOff}}},
        {"Calculations",
         6,
         {{"AbsoluteValueElement", 8, number},
          {"AccumulatorElement", 11, number},
          {"AxisCalibElement", 20, number},
          {"IntegerConstantElement", 94, number},
          {"CounterElement", 63, number},
          {"IntegerCalcDeltaElement", 91, number},
          {"IntegerDeltaElement", 97, onOff},
          {"NumberExchangeElement", 210, number},
          {"IntegerGateElement", 103, number},
          {"RandomNumberElement", 219, number},
          {"AxisLimitElement", 24, onOff},
          {"IntegerMuxElement", 106, number},
          {"ValueSelectorElement", 252, onOff},
          {"ViewHatButtonsElement", 255, {ConnectionType::Integer, {{0, 8}}}}}},
        {"Timers",
         7,
         {{"RepeaterElement", 226, onOff},
          {"DelayElement", 70, onOff},
          {"DwellElement", 76, onOff},
          {"PulseElement", 216, onOff},
          {"MultiClickElement", 207, onOff},
          {"RateElement", 222, onOff},
          {"StrobeElement", 243, onOff}}},
        {"Extras",
         8,
         {{"ApplicationElement", 17, onOff},
          {"FinderElement", 83, onOff},
          {"ModifierElement", 200, {.range = onOff.range}},
          {"PropertyElement", 213, onOff},
          {"SafetyElement", 229, onOff},
          {"URLElement", 249, onOff}}},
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

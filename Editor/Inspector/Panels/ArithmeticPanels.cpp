#include "Editor/Inspector/Panels/Panels.h"
#include "Programming/Page/BlockChoices.h"

namespace Inspector
{

namespace
{

Controls constant(Number format, double whenEmptied)
{
    return {{{},
             "UseValueOffset",
             CheckBox{"Use a Constant"},
             "Enable to use a constant value in addition to the input values"},
            {"Constant", "ValueOffset", NumberField{format, {}, whenEmptied},
             "A constant value to be used in addition to the input values", isOn("UseValueOffset")}};
}

} // namespace

std::vector<Panel> arithmeticPanels()
{
    const Controls inputs{
        {"Inputs", "Input Count", PopUp{inputCounts(1, 4)}, "The number of inputs to the building block"}};
    const Controls divisor{{{},
                            "Input Count",
                            CheckBox{"Divisor Input", 2, 1},
                            "Check to include a divisor input on the building block"}};
    const Controls rounding{{"Rounding", "Rounding",
                             RadioButtons{{{stored(MathChoices::Nearest), "Nearest",
                                            "Round the result to the nearest whole number\n\"0.5\" becomes "
                                            "\"1\"\n\"-0.5\" becomes \"-1\""},
                                           {stored(MathChoices::Up), "Up",
                                            "Round the result to the next higher whole number\n\"0.5\" "
                                            "becomes \"1\"\n\"-0.5\" becomes \"0\""},
                                           {stored(MathChoices::Down), "Down",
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
                           {{stored(MathChoices::OfDividend), "Of the Dividend",
                             "When selected, the output value will have the same sign as the dividend"},
                            {stored(MathChoices::OfDivisor), "Of the Divisor",
                             "When selected, the output value will have the same sign as the divisor"}}}}}},
        {"ComparatorPropertiesController",
         {"ComparatorElement"},
         {{"Operator", "Operation",
           PopUp{{{stored(MathChoices::Greater), "Greater Than"},
                  {stored(MathChoices::GreaterOrEqual), "Greater Than or Equal To"},
                  {stored(MathChoices::Equal), "Equal To"},
                  {stored(MathChoices::LessOrEqual), "Less Than or Equal To"},
                  {stored(MathChoices::Less), "Less Than"}}},
           "The type of comparison that will be performed"},
          {{},
           "ReportAll",
           CheckBox{"Report New Values Only", false, true},
           "Report each time the input updates or just when the output value changes"}}},
        {"AbsoluteValuePropertiesController", {"AbsoluteValueElement"}},
    };
}

} // namespace Inspector

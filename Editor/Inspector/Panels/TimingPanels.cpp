#include "Editor/Inspector/Panels/Panels.h"
#include "Programming/Page/BlockChoices.h"
#include "Programming/Timing/DelayElement.h"

#include <cmath>

namespace Inspector
{

namespace
{

constexpr NumberField seconds{Number::Hundredths, "s"};

std::vector<Choice> pulseCountEnds(const Values &values)
{
    if (!values.contains("ClickInterval"))
        return {
            {stored(PulseCountChoices::InputOff), "turns OFF"},
            {stored(PulseCountChoices::UnchangedForInterval), "does not change for selected Time Interval"},
            {stored(PulseCountChoices::OnForInterval), "remains ON for selected Time Interval"},
            {stored(PulseCountChoices::OffForInterval), "remains OFF for selected Time Interval"}};
    const QString interval = textFromNumber(values["ClickInterval"].toDouble(), Number::Hundredths);
    return {{stored(PulseCountChoices::InputOff), "turns OFF"},
            {stored(PulseCountChoices::UnchangedForInterval), "does not change for %@ s", {}, interval},
            {stored(PulseCountChoices::OnForInterval), "remains ON for %@ s", {}, interval},
            {stored(PulseCountChoices::OffForInterval), "remains OFF for %@ s", {}, interval}};
}

} // namespace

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
           RadioButtons{{{stored(DelayElement::Cancel), "Cancel Delay",
                          "The delay will be canceled if the input turns OFF"},
                         {stored(DelayElement::Continue), "Continue Delay",
                          "The delay will continue to run even if the input turns OFF"}}}}}},
        {"DwellPropertiesController",
         {"DwellElement"},
         {{"Duration", "DwellTime", seconds,
           "The output will remain ON for this amount of time after the input turns OFF"}}},
        {"PulsePropertiesController",
         {"PulseElement"},
         {{"Duration", "PulseWidth", NumberField{Number::Time, "s"},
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
           RadioButtons{{{stored(PulseCountChoices::Immediate), "Immediately",
                          "Turn the output OFF immediately after it turns ON"},
                         {{}, "By the Input", "Turn the output OFF based on the input value"}}}},
          {"When the input", "OffMode", PopUp{pulseCountEnds}, {}, isOn("OffMode")}}},
    };
}

} // namespace Inspector

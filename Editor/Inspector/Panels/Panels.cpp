#include "Editor/Inspector/Panels/Panels.h"

#include "Editor/Forms/PropertiesController.h"
#include "Platform/Machine.h"

namespace Inspector
{

namespace
{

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
        constexpr std::array families{
            applicationPanels, // the block that waits for applications
            arithmeticPanels,  // sums, products, comparisons
            axisPanels,        // ranges and calibration, on a bar
            cursorPanels,      // moves of the pointer
            featurePanels,     // lights and settings of devices
            keyPanels,         // texts and keys that are typed
            launchPanels,      // files, addresses and scripts
            logicPanels,       // gates, switches, selectors
            numberPanels,      // counters and what else keeps or maps a number
            outputPanels,      // mouse and sounds
            programmingPanels, // groups, pages and what switches them
            setPanels,         // chosen values and ON/OFF groups
            sourcePanels,      // devices and their controls
            timingPanels,      // delays and repeats
        };
        std::vector<Panel> panels;
        for (const auto family : families)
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

PropertiesController *makeForm(const Panel &panel, const Elements &elements, QVariantMap &memory)
{
    const auto hasNone = [&](const auto &element) {
        return qstrcmp(element->classOf().name, panel.withoutControls) == 0;
    };
    if (panel.controls.empty() || std::ranges::all_of(elements, hasNone))
        return nullptr;
    return new PropertiesController(panel.controls, std::make_shared<SelectedObjects>(elements),
                                    {PropertiesController::formWidth(), &memory, panel.name});
}

Control resetInput()
{
    return {{},
            "HasResetInput",
            CheckBox{"RESET Input"},
            "Check this box to add a RESET input to the building block"};
}

Control reportChangesOnly()
{
    return {{},
            "ReportAll",
            CheckBox{"Report New Values Only", false, true},
            "Report each time the input updates or just when the output changes"};
}

bool desktopHidesWindows() { return !Platform::Machine::current().desktop().pointerPosition(); }

PopUp offOrOn()
{
    return {{{0, "OFF"}, {1, "ON"}}, [](const QVariant &stored) { return QVariant(stored.toBool()); }};
}

Choices deviceIndexes(const char *property, KnownText titleOfZero)
{
    return [=](const Values &values) {
        std::vector<Choice> choices{{0, titleOfZero}};
        for (int index = 1; index <= 4; ++index)
            choices.push_back({index, "Device %@", {}, QString::number(index)});
        if (const qint64 index = values.value(property).toLongLong(); index > 4)
            choices.push_back({index, "Device %@", {}, QString::number(index)});
        return choices;
    };
}

Choices inputCounts(int fewest, int most)
{
    return [=](const Values &) {
        std::vector<Choice> choices;
        for (int count = fewest; count <= most; ++count)
            choices.push_back({.value = count,
                               .argument = QString::number(count) + ' ' +
                                           (count == 1 ? localized("input") : localized("inputs"))});
        return choices;
    };
}

} // namespace Inspector

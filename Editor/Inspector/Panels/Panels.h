#pragma once

#include "Editor/Forms/Controls.h"
#include "Editor/Shared/Selection.h"

/// A new panel is one entry in the list of its family: its name, its classes, and a row for each control with
/// label, property, kind and tool tip. Its help stands in Basics/Texts/HelpTexts.h. The tests find it by
/// themselves.
namespace Inspector
{

using namespace Forms;
using Selection::Elements;

/// What the user may press to set the objects of a panel.
enum class Captures { Nothing, Keys, Controls };

struct Panel {
    const char *name;
    /// Their subclasses too, unless these have a panel of their own.
    std::vector<const char *> classes;
    Controls controls = {};
    const char *mixedHelp = nullptr;       ///< the topic for objects whose own topics differ
    const char *withoutControls = nullptr; ///< a class that has nothing to set when it is alone
    Captures captures = Captures::Nothing;
    const char *sample = nullptr; ///< a class of which objects can be made, where its first is abstract
};

const std::vector<Panel> &panels();
/// The one that all the objects have, or null.
const Panel *panelFor(const Elements &elements);
/// The panel's form for the objects, or null where they have nothing to set. `memory` outlives it.
PropertiesController *makeForm(const Panel &panel, const Elements &elements, QVariantMap &memory);

// The families, a file each

std::vector<Panel> timingPanels();
std::vector<Panel> arithmeticPanels();
std::vector<Panel> numberPanels();
std::vector<Panel> logicPanels();
std::vector<Panel> outputPanels();
std::vector<Panel> keyPanels();
std::vector<Panel> programmingPanels();
std::vector<Panel> applicationPanels();
std::vector<Panel> axisPanels();
std::vector<Panel> cursorPanels();
std::vector<Panel> launchPanels();
std::vector<Panel> setPanels();
std::vector<Panel> sourcePanels();
std::vector<Panel> featurePanels();

// What several families have

inline constexpr NumberField elementValue{Number::ElementValue};
Control resetInput();
Control reportChangesOnly();
PopUp offOrOn();
/// The condition on applications of groups and of Application blocks.
Control applicationList(const Condition &enabledWhen);
/// Whether it tells us neither of the pointer's place nor of the windows of others. That takes some time.
bool desktopHidesWindows();
/// Offers our extension where GNOME lacks it, and hides these therefore.
Controls extensionOffer(const Condition &isNeeded);
/// A value of the blocks' output: a pop-up where that is ON or OFF, else a field.
Controls outputValue(const char *property, KnownText toolTip, const Condition &enabledWhen,
                     KnownText label = "Value");
/// Which modifiers the blocks require, and what they give while these are not as required.
Controls modifierTab(const Condition &isActive = {});
/// The tab with the blocks' device.
Control identityTab();
/// The choice among identical devices, or with 0 of none in particular.
Choices deviceIndexes(const char *property, KnownText titleOfZero);

/// The choice among so many inputs.
Choices inputCounts(int fewest, int most);

} // namespace Inspector

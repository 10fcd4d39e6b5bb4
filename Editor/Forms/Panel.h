#pragma once

#include "Basics/Localizers.h"
#include "Editor/Shared/Selection.h"

#include <functional>
#include <variant>

class ControlView;
class PropertiesController;

/// What the table of panels in Panels.cpp can say. `PropertiesController` does all the rest.
namespace Inspector
{

using Selection::Elements;
/// What the inspected objects have in common. A property in which they differ is missing.
using Values = QVariantMap;

/// How a typed text becomes a number, and a number a text.
enum class Number {
    Hundredths,   ///< times and rates, rounded to 0.01
    Decimal,      ///< as typed; at most four decimals are shown
    Whole,        ///< as typed; no decimals are shown
    ElementValue, ///< rounded, and kept within ±65535
    Integer,
    Count ///< an integer that is not negative
};
/// Nothing for a text that is no such number. An unfinished "1." is one.
std::optional<double> numberFromText(const QString &text, Number format);
QString textFromNumber(double number, Number format);

struct NumberField {
    Number format;
    KnownText unit = {};
    double whenEmptied = 0; ///< for one object; several keep what they have
};

enum class TextField {
    Line,  ///< every keystroke is written, also the one that empties it
    Lines, ///< the same, and each visit to the field is an undo step
    Title, ///< every keystroke that leaves more than blanks
    Name   ///< trimmed, when the user is done, and never empty
};

struct CheckBox {
    KnownText title;
    QVariant on = true;
    QVariant off = false; ///< every other value shows as on
};

struct Choice {
    /// In a pop-up, one without a value is a heading, or without a text a line. Among radio buttons it stands
    /// for whatever the pop-up in the next row holds.
    QVariant value = {};
    KnownText title = {};
    KnownText toolTip = {};
    QString argument = {}; ///< fills the title; without a title it is the text

    QString text() const;
};

/// A list, or a function where the list depends on the values.
struct Choices : std::function<std::vector<Choice>(const Values &)> {
    Choices(std::initializer_list<Choice> list);
    Choices(std::vector<Choice> (*list)(const Values &)) : function(list) {}
};

struct RadioButtons {
    Choices choices;
};

struct PopUp {
    Choices choices;
    /// The value of the item that stands for a stored one, where they are not the same.
    QVariant (*itemFor)(const QVariant &stored) = nullptr;
    void (*preview)(const QVariant &chosen) = nullptr;
    bool isUnit = false; ///< of the field above, which is then ready to be typed over
};

/// Where the objects differ, it stands at the value of the last one.
struct Slider {
    KnownText leftEnd, rightEnd;
    double length;
    double (*positionOf)(double value);
    double (*valueAt)(double position);
};

struct Button {
    KnownText title;
    void (*perform)(CorvaneElement &element);
};

/// A text that is only read. An empty one takes no room.
struct Remark {
    QString (*text)(const Values &values);
    bool isAlert = false;
};

/// The rows that follow stand on a tab of this title.
struct Tab {
    KnownText title;
};

struct Control;

/// What a table can't say.
struct Custom {
    ControlView *(*make)(PropertiesController &controller, const Control &control);
};

struct Control {
    KnownText label; ///< without its colon
    const char *property;
    std::variant<NumberField, TextField, CheckBox, RadioButtons, PopUp, Slider, Button, Remark, Tab, Custom>
        kind;
    KnownText toolTip = {};
    /// A property that disables the control while it is 0 or off in all the objects.
    const char *enabledBy = nullptr;
};

/// What the user may press to set the objects of a panel.
enum class Captures { Nothing, Keys, Controls };

struct Panel {
    const char *name;
    /// Their subclasses too, unless these have a panel of their own.
    std::vector<const char *> classes;
    std::vector<Control> controls = {};
    const char *mixedHelp = nullptr;       ///< the topic for objects whose own topics differ
    const char *withoutControls = nullptr; ///< a class that has nothing to set when it is alone
    Captures captures = Captures::Nothing;
};

const std::vector<Panel> &panels();
/// The one that all the objects have, or null.
const Panel *panelFor(const Elements &elements);

/// Posted when a list of choices has changed for another reason than the values.
extern const Platform::NotificationName ChoicesChanged;

} // namespace Inspector

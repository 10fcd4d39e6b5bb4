#pragma once

#include "Basics/Localizers.h"
#include "Platform/Notifications.h"

#include <QLocale>

#include <functional>
#include <optional>
#include <variant>

class ControlView;
class PropertiesController;

/// What the table of a form can say. `PropertiesController` does all the rest.
namespace Forms
{

/// What the objects of a form have in common, by property. One in which they differ is missing.
using Values = QVariantMap;

/// An enumerator as settings hold it.
template <class Enum>
QVariant stored(Enum value)
{
    return int(value);
}

/// How a typed text becomes a number, and a number a text.
enum class Number {
    Hundredths,   ///< times and rates, which are never negative, rounded to 0.01
    Time,         ///< the same, as typed
    Decimal,      ///< as typed; at most four decimals are shown
    Whole,        ///< as typed; no decimals are shown
    ElementValue, ///< rounded, and kept within ±65535
    Integer,
    Count ///< an integer that is not negative
};
/// Nothing for a text that is no such number. An unfinished "1." is one.
std::optional<double> numberFromText(const QString &text, Number format);
QString textFromNumber(double number, Number format, QLocale::NumberOptions options = {});

struct NumberField {
    Number format;
    KnownText unit = {};
    double whenEmptied = 0; ///< for one object; several keep what they have
    /// What else changes in an object with these values when the user is done, in the same undo step.
    Values (*whenDone)(const Values &own) = nullptr;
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
    template <std::invocable<const Values &> Function>
    Choices(Function list) : function(std::move(list))
    {
    }
};

struct RadioButtons {
    Choices choices;
    bool lastOpensField = false; ///< the field below is then ready to be typed over
};

struct PopUp {
    Choices choices;
    /// The value of the item that stands for a stored one, where they are not the same.
    QVariant (*itemFor)(const QVariant &stored) = nullptr;
    void (*preview)(const QVariant &chosen) = nullptr;
    bool isUnit = false; ///< of the field above, which is then ready to be typed over
};

/// Where the objects differ, it stands at the value of the last one. Its positions are whole.
struct Slider {
    KnownText leftEnd, rightEnd; ///< may be none
    double length;
    double (*positionOf)(double value);
    double (*valueAt)(double position);
    bool showsPercentage = false;                                   ///< of its length
    std::function<void(PropertiesController &form)> whenMoved = {}; ///< after the value was written
};

/// Its value is a `QColor`; `read` and `write` of its row turn that from and into what the objects hold.
struct ColorWell {
    bool hasOpacity = false;
};

struct Button {
    KnownText title;
    std::function<void(PropertiesController &form)> perform;
};

/// A text that is only read; with a label, a value. An empty one without a label takes no room.
struct Remark {
    std::function<QString(const Values &)> text;
    bool isAlert = false;
};

/// Begins a section.
struct Heading {
    KnownText title;
};

/// The rows that follow stand on a tab of this title.
struct Tab {
    KnownText title;
    std::function<bool(const Values &)> warnsWhen = {}; ///< it has the triangle then
};

struct Control;

/// What a table can't say.
struct Custom {
    std::function<ControlView *(PropertiesController &form, const Control &control)> make;
};

/// A view of that class, whose constructor takes the form, its row and the arguments.
template <class View, class... Arguments>
Custom custom(Arguments... arguments)
{
    return {[=](PropertiesController &form, const Control &control) -> ControlView * {
        return new View(form, control, arguments...);
    }};
}

using Condition = std::function<bool(const Values &)>;
/// Unless it is 0 or off in all the objects.
Condition isOn(const char *property);
/// Unless it is on in all of them.
Condition isOff(const char *property);
/// The property has that value in all the objects.
Condition equals(const char *property, const QVariant &value);
/// An empty one among them holds.
Condition allOf(std::vector<Condition> conditions);

/// Whose value shows where the objects differ. The conditions of other rows see that one too.
enum class Shown { None, First, Last };

struct Control {
    KnownText label; ///< without its colon
    const char *property;
    std::variant<NumberField, TextField, CheckBox, RadioButtons, PopUp, Slider, ColorWell, Button, Remark,
                 Heading, Tab, Custom>
        kind;
    KnownText toolTip = {};
    Condition enabledWhen = {};
    Condition shownWhen = {};

    /// The control stands at the right of the one before it, behind its own label if it has one.
    bool joinsRow = false;
    Shown whereDiffering = Shown::None;
    /// A class. Objects of others are neither shown nor written, and without any of it the row is hidden.
    const char *onlyFor = nullptr;
    /// For a control over several properties, or over one of another form: its value in one object...
    std::function<QVariant(const Values &own)> read = {};
    /// ...and the properties that a new value changes there.
    std::function<Values(const QVariant &value, const Values &own)> write = {};
    KnownText placeholder = {};   ///< of an empty line
    bool takesWholeWidth = false; ///< its label stands above it
};

using Controls = std::vector<Control>;
Controls operator+(Controls first, const Controls &second);

/// Posted when a list of choices has changed for another reason than the values.
extern const Platform::NotificationName ChoicesChanged;

} // namespace Forms

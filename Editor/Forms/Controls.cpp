#include "Editor/Forms/Controls.h"

#include "Basics/TypedNumber.h"
#include "Programming/Timing/TimingElement.h"

#include <cmath>

namespace Forms
{

const Platform::NotificationName ChoicesChanged{"InspectorChoicesChanged"};

std::optional<double> numberFromText(const QString &text, Number format)
{
    if (format == Number::ElementValue)
        return CorvaneElement::elementValueFromString(text);
    const bool isInteger = format == Number::Integer || format == Number::Count;
    const bool isSigned = format != Number::Hundredths && format != Number::Time && format != Number::Count;
    const auto number = typedNumber(text);
    if (!number || (!isSigned && *number < 0) || (isInteger && *number != std::trunc(*number)))
        return {};
    if (isInteger)
        return std::clamp<double>(*number, -INT32_MAX, INT32_MAX);
    return format == Number::Hundredths ? TimingElement::roundedTimingValue(*number) : number;
}

QString textFromNumber(double number, Number format, QLocale::NumberOptions options)
{
    if (format == Number::Hundredths)
        return TimingElement::secondsText(number);
    QLocale locale;
    locale.setNumberOptions(options);
    const double scale = format == Number::Decimal || format == Number::Time ? 10000 : 1;
    // Adding 0 takes the sign from a negative zero.
    return locale.toString(std::round(number * scale) / scale + 0.0, 'f', QLocale::FloatingPointShortest);
}

QString Choice::text() const
{
    return !title ? argument : argument.isNull() ? localized(title) : localized(title, argument);
}

Choices::Choices(std::initializer_list<Choice> list)
    : function([choices = std::vector(list)](const Values &) { return choices; })
{
}

Condition isOn(const char *property)
{
    return [=](const Values &values) { return values.value(property, true).toBool(); };
}

Condition isOff(const char *property)
{
    return [=](const Values &values) { return !values.value(property).toBool(); };
}

Condition equals(const char *property, const QVariant &value)
{
    return [=](const Values &values) { return values.value(property) == value; };
}

Condition allOf(std::vector<Condition> conditions)
{
    return [=](const Values &values) {
        return std::ranges::all_of(conditions,
                                   [&](const Condition &holds) { return !holds || holds(values); });
    };
}

Controls operator+(Controls first, const Controls &second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

} // namespace Forms

#include "Basics/Settings.h"

#include "Basics/PropertyHolder.h"
#include "Platform/Log.h"
#include "Platform/Overloaded.h"
#include "Platform/TextFormat.h"

#include <cmath>

using namespace Platform;

namespace
{

template <class T>
QVariant converted(const std::optional<T> &value, const char *conversion)
{
    if (value)
        return QVariant::fromValue(*value);
    logNoResponse("object", conversion);
    return {};
}

QVariant ofKind(const QVariant &value, bool isOfKind, const char *kind)
{
    if (isOfKind)
        return value;
    logNotA("object", kind);
    return {};
}

/// What a change through the property interface holds, as the member's type. Inspectors and undo give numbers
/// and texts of the right kind; anything else counts as 0 or empty.
template <class T>
T propertyAs(const QVariant &value)
{
    if constexpr (std::is_same_v<T, bool>)
        return boolValue(value).value_or(false);
    else if constexpr (std::is_same_v<T, double>)
        return doubleValue(value).value_or(0);
    else if constexpr (std::is_same_v<T, QString>)
        return value.toString();
    else if constexpr (std::is_same_v<T, QByteArray>)
        return value.toByteArray();
    else if constexpr (std::is_same_v<T, QVariantList>)
        return isString(value) || isData(value) ? QVariantList() : value.toList();
    else if constexpr (std::is_same_v<T, qint32>)
        return intValue(value).value_or(0);
    else if constexpr (std::is_same_v<T, quint32>)
        return unsignedIntValue(value).value_or(0);
    else if constexpr (std::is_same_v<T, quint64>)
        return unsignedIntegerValue(value).value_or(0);
    else
        return integerValue(value).value_or(0);
}

template <class T>
Reading readingOf()
{
    if constexpr (std::is_same_v<T, bool>)
        return Reading::Bool;
    else if constexpr (std::is_same_v<T, double>)
        return Reading::Double;
    else if constexpr (std::is_same_v<T, QString>)
        return Reading::String;
    else if constexpr (std::is_same_v<T, QByteArray>)
        return Reading::Data;
    else if constexpr (std::is_same_v<T, QVariantList>)
        return Reading::Array;
    else if constexpr (std::is_same_v<T, qint32>)
        return Reading::Int;
    else if constexpr (std::is_same_v<T, quint32>)
        return Reading::UnsignedInt;
    else if constexpr (std::is_same_v<T, quint64>)
        return Reading::UnsignedInteger;
    else
        return Reading::Integer;
}

} // namespace

QVariant readValue(const QVariant &value, Reading reading)
{
    switch (reading) {
    case Reading::Bool:
        return converted(boolValue(value), "boolValue");
    case Reading::Int:
        return converted(intValue(value), "intValue");
    case Reading::Integer:
        return converted(integerValue(value), "integerValue");
    case Reading::UnsignedInt:
        return converted(unsignedIntValue(value), "unsignedIntValue");
    case Reading::UnsignedInteger:
        return converted(unsignedIntegerValue(value), "unsignedIntegerValue");
    case Reading::UnsignedLongLong:
        return converted(unsignedIntegerValue(value), "unsignedLongLongValue");
    case Reading::Double:
        return converted(doubleValue(value), "doubleValue");
    case Reading::Identifier:
        return converted(identifierValue(value), "vxwElementIdentifierValue");
    case Reading::String:
        return ofKind(value, isString(value), "text");
    case Reading::Data:
        return ofKind(value, isData(value), "block of data");
    case Reading::Array:
        return ofKind(value, isArray(value), "list");
    case Reading::Dictionary:
        return ofKind(value, isDictionary(value), "dictionary");
    }
    return {};
}

QVariant Setting::admitted(const QVariant &value) const
{
    if (!minimum && !maximum && reading != Reading::Double)
        return value;
    if (reading == Reading::String)
        return isString(value) ? shortened(value.toString(), qsizetype(maximum->value)) : value;
    QVariant number = readValue(value, reading.value_or(Reading::Double));
    if (!number.isValid())
        return {};
    if (!std::isfinite(number.toDouble())) {
        logFailed("isfinite(value)", key);
        return {};
    }
    for (const auto &[limit, sign] : {std::pair(minimum, 1), std::pair(maximum, -1)}) {
        if (!limit || sign * number.toDouble() >= sign * limit->value)
            continue;
        if (limit->refusal) {
            logFailed(limit->refusal);
            return {};
        }
        number = limit->value;
    }
    return number;
}

std::optional<Reading> Field::reading() const
{
    return std::visit(Overloaded{[](const Operations &) { return std::optional<Reading>(); },
                                 []<class T>(T PropertyHolder::*) { return std::optional(readingOf<T>()); }},
                      place_);
}

QVariant Field::value(const PropertyHolder &holder) const
{
    return std::visit(
        Overloaded{[&](const Operations &operations) {
                       return operations.get ? (holder.*operations.get)() : QVariant();
                   },
                   [&]<class T>(T PropertyHolder::*member) { return QVariant::fromValue(holder.*member); }},
        place_);
}

bool Field::change(PropertyHolder &holder, const QVariant &value, double within) const
{
    return std::visit(Overloaded{[&](const Operations &operations) {
                                     return operations.change && (holder.*operations.change)(value);
                                 },
                                 [&]<class T>(T PropertyHolder::*member) {
                                     const T taken = propertyAs<T>(value);
                                     if constexpr (std::is_same_v<T, double>) {
                                         if (std::abs(holder.*member - taken) < within)
                                             return false;
                                     }
                                     if (holder.*member == taken)
                                         return false;
                                     holder.*member = taken;
                                     return true;
                                 }},
                      place_);
}

#pragma once

#include <QVariant>

#include <optional>

/// What property lists hold and how values of one kind are read as another.
///
/// A value is a QVariant with a bool, a number, a text, data, a date, a QVariantList or a QVariantMap, or the
/// null marker, which is not the same as an invalid QVariant: that one stands for an absent value.
namespace Platform
{

bool isBoolean(const QVariant &value);
/// Booleans are numbers too: 0 or 1.
bool isNumber(const QVariant &value);
bool isString(const QVariant &value);
bool isArray(const QVariant &value);
bool isDictionary(const QVariant &value);
bool isData(const QVariant &value);
QVariant nullMarker();
bool isNullMarker(const QVariant &value);

/// Each of these answers nothing for a value that has no such conversion. Numbers and booleans have all of
/// them; texts have those of the first group. Other kinds have none.
std::optional<qint32> intValue(const QVariant &value);
std::optional<qint64> integerValue(const QVariant &value);
std::optional<double> doubleValue(const QVariant &value);
std::optional<bool> boolValue(const QVariant &value);
std::optional<quint64> identifierValue(const QVariant &value);

std::optional<quint32> unsignedIntValue(const QVariant &value);
std::optional<quint64> unsignedIntegerValue(const QVariant &value);

/// Numbers are equal when their values are, whatever their kinds; arrays and dictionaries when their members
/// are. An absent value equals only an absent value.
bool areEqual(const QVariant &one, const QVariant &other);

/// A real made an integer: toward zero, and the lowest integer when it is outside the range or no number.
qint32 truncatedToInt(double value);

} // namespace Platform

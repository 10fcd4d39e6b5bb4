#include "Platform/PropertyLists/Values.h"

#include <QDateTime>
#include <QRegularExpression>

#include <algorithm>
#include <limits>

namespace Platform
{

namespace
{

bool isReal(const QVariant &value)
{
    return value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Float;
}

/// Wide enough for every integer of 64 bits and every double, so that numbers of any two kinds compare
/// exactly.
using AnyNumber = long double;
static_assert(std::numeric_limits<AnyNumber>::digits >= 64);

AnyNumber anyNumber(const QVariant &value)
{
    if (isReal(value))
        return value.toDouble();
    return value.typeId() == QMetaType::ULongLong || value.typeId() == QMetaType::ULong
               ? AnyNumber(value.toULongLong())
               : AnyNumber(value.toLongLong());
}

template <class Integer>
Integer truncated(double value)
{
    constexpr Integer lowest = std::numeric_limits<Integer>::min();
    return value >= double(lowest) && value < -double(lowest) ? Integer(value) : lowest;
}

/// The bits of the signed integer, except for the upper half of the unsigned range.
template <class Unsigned>
Unsigned truncatedToUnsigned(double value)
{
    using Signed = std::make_signed_t<Unsigned>;
    constexpr double half = -double(std::numeric_limits<Signed>::min());
    return value >= half && value < 2 * half ? Unsigned(value) : Unsigned(truncated<Signed>(value));
}

bool isDigit(QChar character) { return character >= u'0' && character <= u'9'; }
bool isSign(QChar character) { return character == u'+' || character == u'-'; }

/// The number that the text begins with, else 0. A number that is too large gives the nearest one.
qint64 leadingInteger(const QString &string)
{
    const QStringView text = QStringView(string).trimmed();
    const bool negative = text.startsWith(u'-');
    qint64 result = 0;
    for (qsizetype at = !text.isEmpty() && isSign(text[0]); at < text.size() && isDigit(text[at]); ++at) {
        const qint64 digit = text[at].unicode() - u'0';
        if (qMulOverflow<qint64>(result, 10, &result) ||
            qAddOverflow<qint64>(result, negative ? -digit : digit, &result))
            return negative ? std::numeric_limits<qint64>::min() : std::numeric_limits<qint64>::max();
    }
    return result;
}

double leadingReal(const QString &text)
{
    static const QRegularExpression number(R"(^\s*([+-]?(\d+\.?\d*|\.\d+)([eE][+-]?\d+)?))");
    return number.match(text).captured(1).toDouble();
}

bool beginsWithYes(const QString &string)
{
    const QStringView text = QStringView(string).trimmed();
    const auto start = std::find_if_not(text.begin(), text.end(), isSign);
    const auto first = std::find_if(start, text.end(), [](QChar character) { return character != u'0'; });
    return first != text.end() && QStringView(u"YyTt123456789").contains(*first);
}

} // namespace

bool isBoolean(const QVariant &value) { return value.typeId() == QMetaType::Bool; }

bool isNumber(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Bool:
    case QMetaType::Char:
    case QMetaType::SChar:
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Float:
    case QMetaType::Double:
        return true;
    default:
        return false;
    }
}

bool isString(const QVariant &value) { return value.typeId() == QMetaType::QString; }
bool isArray(const QVariant &value) { return value.typeId() == QMetaType::QVariantList; }
bool isDictionary(const QVariant &value) { return value.typeId() == QMetaType::QVariantMap; }
bool isData(const QVariant &value) { return value.typeId() == QMetaType::QByteArray; }

QVariant nullMarker() { return QVariant::fromValue(nullptr); }
bool isNullMarker(const QVariant &value) { return value.typeId() == QMetaType::Nullptr; }

std::optional<qint32> intValue(const QVariant &value)
{
    constexpr qint64 lowest = std::numeric_limits<qint32>::min();
    constexpr qint64 highest = std::numeric_limits<qint32>::max();
    if (isReal(value))
        return truncatedToInt(value.toDouble());
    if (isNumber(value))
        return qint32(value.toLongLong());
    if (isString(value))
        return qint32(std::clamp(leadingInteger(value.toString()), lowest, highest));
    return {};
}

std::optional<qint64> integerValue(const QVariant &value)
{
    if (isReal(value))
        return truncated<qint64>(value.toDouble());
    if (isNumber(value))
        return value.toLongLong();
    if (isString(value))
        return leadingInteger(value.toString());
    return {};
}

std::optional<double> doubleValue(const QVariant &value)
{
    if (isNumber(value))
        return value.toDouble();
    if (isString(value))
        return leadingReal(value.toString());
    return {};
}

std::optional<bool> boolValue(const QVariant &value)
{
    if (isNumber(value))
        return anyNumber(value) != 0;
    if (isString(value))
        return beginsWithYes(value.toString());
    return {};
}

std::optional<quint64> identifierValue(const QVariant &value)
{
    if (isString(value)) {
        bool isPlain = false;
        const quint64 whole = value.toString().toULongLong(&isPlain);
        return isPlain ? whole : quint64(leadingInteger(value.toString()));
    }
    return unsignedIntegerValue(value);
}

std::optional<quint32> unsignedIntValue(const QVariant &value)
{
    if (isReal(value))
        return truncatedToUnsigned<quint32>(value.toDouble());
    if (isNumber(value))
        return quint32(value.toLongLong());
    return {};
}

std::optional<quint64> unsignedIntegerValue(const QVariant &value)
{
    if (isReal(value))
        return truncatedToUnsigned<quint64>(value.toDouble());
    if (isNumber(value))
        return quint64(value.toLongLong());
    return {};
}

bool areEqual(const QVariant &one, const QVariant &other)
{
    if (isNumber(one) && isNumber(other))
        return anyNumber(one) == anyNumber(other);
    if (one.typeId() != other.typeId())
        return false;
    if (isArray(one))
        return std::ranges::equal(one.toList(), other.toList(), areEqual);
    if (isDictionary(one)) {
        const QVariantMap members = one.toMap();
        const QVariantMap others = other.toMap();
        return members.keys() == others.keys() && std::ranges::equal(members, others, areEqual);
    }
    return one == other;
}

qint32 truncatedToInt(double value) { return truncated<qint32>(value); }

} // namespace Platform

#include "Platform/TextFormat.h"

#include <QLocale>
#include <QRegularExpression>

#include <limits>

using namespace Qt::StringLiterals;

namespace Platform
{

namespace
{

/// What stands between a placeholder's percent sign and its end.
struct Placeholder {
    QStringView flags;
    qsizetype width;
    qsizetype precision; ///< negative when there is none
    bool isLong;
    char16_t kind;
};

template <class... Visitors>
struct Overloaded : Visitors... {
    using Visitors::operator()...;
};

qint64 truncated(double value)
{
    constexpr double limit = 9'223'372'036'854'775'808.0;
    return value >= -limit && value < limit ? qint64(value) : std::numeric_limits<qint64>::min();
}

double realOf(const FormatValue &value)
{
    return std::visit(Overloaded{[](const QString &text) { return text.toDouble(); },
                                 [](const void *pointer) { return double(quintptr(pointer)); },
                                 [](auto number) { return double(number); }},
                      value.value_);
}

/// The value's bits, and whether they are those of a negative number.
std::pair<quint64, bool> integerOf(const FormatValue &value)
{
    const auto ofSigned = [](qint64 number) { return std::pair(quint64(number), number < 0); };
    return std::visit(Overloaded{[&](qint64 number) { return ofSigned(number); },
                                 [](quint64 number) { return std::pair(number, false); },
                                 [&](double number) { return ofSigned(truncated(number)); },
                                 [&](const QString &text) { return ofSigned(text.toLongLong()); },
                                 [](const void *pointer) { return std::pair(quint64(pointer), false); }},
                      value.value_);
}

QString textOf(const FormatValue &value)
{
    return std::visit(
        Overloaded{[](const QString &text) { return text; },
                   [](const void *pointer) { return "0x"_L1 + QString::number(quint64(pointer), 16); },
                   [](double number) { return QString::number(number, 'g', QLocale::FloatingPointShortest); },
                   [](auto number) { return QString::number(number); }},
        value.value_);
}

QString withSign(const QString &digits, bool isNegative, QStringView flags)
{
    if (isNegative)
        return u'-' + digits;
    return flags.contains(u'+') ? u'+' + digits : digits;
}

QString unsignedDigits(const FormatValue &value, const Placeholder &placeholder)
{
    auto [bits, isNegative] = integerOf(value);
    // A negative result code shows the 32 bits that it has, unless the format asks for 64.
    if (isNegative && !placeholder.isLong && qint64(bits) >= std::numeric_limits<qint32>::min())
        bits = quint32(bits);
    switch (placeholder.kind) {
    case 'X':
        return QString::number(bits, 16).toUpper();
    case 'x':
        return QString::number(bits, 16);
    default:
        return QString::number(bits);
    }
}

QString replacement(const FormatValue &value, const Placeholder &placeholder)
{
    const auto &[flags, width, precision, isLong, kind] = placeholder;
    QString text;
    bool isNumber = true;
    switch (kind) {
    case 'd':
    case 'i': {
        const auto [bits, isNegative] = integerOf(value);
        text = withSign(QString::number(isNegative ? 0 - bits : bits), isNegative, flags);
        break;
    }
    case 'u':
    case 'x':
    case 'X':
        text = unsignedDigits(value, placeholder);
        break;
    case 'f': {
        const double number = realOf(value);
        text = withSign(QString::number(std::abs(number), 'f', precision < 0 ? 6 : int(precision)),
                        std::signbit(number), flags);
        break;
    }
    case 'c':
        text = QChar(quint8(integerOf(value).first));
        isNumber = false;
        break;
    case 'C':
        text = QChar(char16_t(integerOf(value).first));
        isNumber = false;
        break;
    case 'p':
        text = "0x"_L1 + QString::number(integerOf(value).first, 16);
        break;
    default:
        text = textOf(value).left(precision);
        isNumber = false;
    }
    if (flags.contains(u'-'))
        return text.leftJustified(width);
    if (!isNumber || !flags.contains(u'0'))
        return text.rightJustified(width);
    const qsizetype signLength = !text.isEmpty() && u"+-"_s.contains(text.front()) ? 1 : 0;
    return text.left(signLength) + text.mid(signLength).rightJustified(width - signLength, u'0');
}

} // namespace

QString formatted(const QString &format, std::initializer_list<FormatValue> values)
{
    // Widths have two digits at most: a format must not be able to ask for a text of any length.
    static const QRegularExpression pattern(
        uR"(%(?:%|(?:(\d{1,2})\$)?([-+0]*)(\d{0,2})(?:\.(\d{0,2}))?(hh?|ll?|[qLzjt])?([@sdiuxXfcCp])))"_s);
    enum Group { Position = 1, Flags, Width, Precision, Length, Kind };

    QString result;
    qsizetype end = 0;
    size_t next = 0;
    for (auto matches = pattern.globalMatch(format); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        result += QStringView(format).sliced(end, match.capturedStart() - end);
        end = match.capturedEnd();
        if (!match.hasCaptured(Kind)) {
            result += u'%';
            continue;
        }
        const size_t index = match.hasCaptured(Position) ? match.capturedView(Position).toUInt() - 1 : next++;
        if (index >= values.size()) {
            result += match.capturedView();
            continue;
        }
        const QStringView length = match.capturedView(Length);
        result += replacement(
            values.begin()[index],
            {.flags = match.capturedView(Flags),
             .width = match.capturedView(Width).toInt(),
             .precision = match.hasCaptured(Precision) ? match.capturedView(Precision).toInt() : -1,
             .isLong = !length.isEmpty() && length.front() != u'h',
             .kind = match.capturedView(Kind).front().unicode()});
    }
    return result.append(QStringView(format).sliced(end));
}

} // namespace Platform

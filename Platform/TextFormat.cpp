#include "Platform/TextFormat.h"

#include "Platform/Overloaded.h"

#include <QLocale>
#include <QRegularExpression>

#include <limits>

using namespace Qt::StringLiterals;

namespace Platform
{

namespace
{

qint64 truncated(double value)
{
    constexpr double limit = 9'223'372'036'854'775'808.0;
    return value >= -limit && value < limit ? qint64(value) : std::numeric_limits<qint64>::min();
}

qint64 integerOf(const FormatValue &value)
{
    return std::visit(Overloaded{[](double number) { return truncated(number); },
                                 [](const QString &text) { return text.toLongLong(); },
                                 [](auto number) { return qint64(number); }},
                      value.value_);
}

quint64 unsignedOf(const FormatValue &value, bool isLong)
{
    const qint64 number = integerOf(value);
    // A negative result code shows the 32 bits that it has, unless the format asks for 64.
    const bool has32Bits = number < 0 && number >= std::numeric_limits<qint32>::min();
    return has32Bits && !isLong ? quint32(number) : quint64(number);
}

double realOf(const FormatValue &value)
{
    return std::visit(Overloaded{[](const QString &text) { return text.toDouble(); },
                                 [](auto number) { return double(number); }},
                      value.value_);
}

QString textOf(const FormatValue &value)
{
    return std::visit(
        Overloaded{[](const QString &text) { return text; },
                   [](double number) { return QString::number(number, 'g', QLocale::FloatingPointShortest); },
                   [](auto number) { return QString::number(number); }},
        value.value_);
}

/// A format's placeholder. Widths have two digits at most: no format can ask for a text of any length.
const QRegularExpression &placeholderPattern()
{
    static const QRegularExpression pattern(
        uR"(%(?:%|(?:(\d{1,2})\$)?([-+0]*)(\d{0,2})(?:\.(\d{0,2}))?(hh?|ll?|[qLzjt])?([@sdiuxXfcCp])))"_s);
    return pattern;
}
enum Group { Position = 1, Flags, Width, Precision, Length, Kind };

QString converted(const FormatValue &value, const QRegularExpressionMatch &placeholder)
{
    const int precision =
        placeholder.hasCaptured(Precision) ? placeholder.capturedView(Precision).toInt() : -1;
    const QStringView length = placeholder.capturedView(Length);
    const bool isLong = !length.isEmpty() && !length.startsWith(u'h');
    switch (placeholder.capturedView(Kind).front().unicode()) {
    case 'd':
    case 'i':
        return QString::number(integerOf(value));
    case 'u':
        return QString::number(unsignedOf(value, isLong));
    case 'x':
        return QString::number(unsignedOf(value, isLong), 16);
    case 'X':
        return QString::number(unsignedOf(value, isLong), 16).toUpper();
    case 'f':
        return QString::number(realOf(value), 'f', precision < 0 ? 6 : precision);
    case 'c':
        return QChar(quint8(integerOf(value)));
    case 'C':
        return QChar(char16_t(integerOf(value)));
    default:
        return textOf(value).left(precision);
    }
}

QString replacement(const FormatValue &value, const QRegularExpressionMatch &placeholder)
{
    const QStringView flags = placeholder.capturedView(Flags);
    const int width = placeholder.capturedView(Width).toInt();
    const bool isNumber = u"diuxXf"_s.contains(placeholder.capturedView(Kind));

    QString text = converted(value, placeholder);
    if (isNumber && flags.contains(u'+') && !text.startsWith(u'-'))
        text.prepend(u'+');
    if (flags.contains(u'-'))
        return text.leftJustified(width);
    if (!isNumber || !flags.contains(u'0'))
        return text.rightJustified(width);
    const qsizetype signLength = text.startsWith(u'-') || text.startsWith(u'+') ? 1 : 0;
    return text.left(signLength) + text.mid(signLength).rightJustified(width - signLength, u'0');
}

} // namespace

QString formatted(const QString &format, std::initializer_list<FormatValue> values)
{
    QString result;
    qsizetype end = 0;
    size_t next = 0;
    for (auto placeholders = placeholderPattern().globalMatch(format); placeholders.hasNext();) {
        const QRegularExpressionMatch placeholder = placeholders.next();
        result += QStringView(format).sliced(end, placeholder.capturedStart() - end);
        end = placeholder.capturedEnd();
        if (!placeholder.hasCaptured(Kind)) {
            result += u'%';
            continue;
        }
        const bool hasPosition = placeholder.hasCaptured(Position);
        const size_t index = hasPosition ? placeholder.capturedView(Position).toUInt() - 1 : next++;
        if (index < values.size())
            result += replacement(values.begin()[index], placeholder);
        else
            result += placeholder.capturedView();
    }
    return result.append(QStringView(format).sliced(end));
}

QString shortened(const QString &text, qsizetype length)
{
    if (text.size() <= length)
        return text;
    const qsizetype end = length - 1;
    return text.first(text[end - 1].isHighSurrogate() ? end - 1 : end) + u'…';
}

} // namespace Platform

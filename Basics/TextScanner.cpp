#include "Basics/TextScanner.h"

#include <QRegularExpression>

#include <algorithm>
#include <limits>

qsizetype TextScanner::nextItem() const
{
    const auto isBlank = [](QChar character) { return character.isSpace(); };
    return std::find_if_not(text_.begin() + position_, text_.end(), isBlank) - text_.begin();
}

QString TextScanner::scan(const QRegularExpression &pattern)
{
    const auto match = pattern.match(text_, nextItem(), QRegularExpression::NormalMatch,
                                     QRegularExpression::AnchorAtOffsetMatchOption);
    if (match.hasMatch())
        position_ = match.capturedEnd();
    return match.captured();
}

std::optional<qint32> TextScanner::scanInt()
{
    static const QRegularExpression pattern("[-+]?[0-9]+");
    const QString digits = scan(pattern);
    if (digits.isEmpty())
        return {};
    using Limits = std::numeric_limits<qint32>;
    return qint32(std::clamp<double>(digits.toDouble(), Limits::min(), Limits::max()));
}

std::optional<double> TextScanner::scanDouble()
{
    static const QRegularExpression pattern(R"([-+]?([0-9]+\.?[0-9]*|\.[0-9]+)([eE][-+]?[0-9]+)?)");
    const QString number = scan(pattern);
    return number.isEmpty() ? std::nullopt : std::optional(number.toDouble());
}

QString TextScanner::scanLetters()
{
    static const QRegularExpression pattern(R"(\p{L}+)");
    return scan(pattern);
}

bool TextScanner::scanLiteral(const QString &literal)
{
    const qsizetype start = nextItem();
    if (!QStringView(text_).sliced(start).startsWith(literal, Qt::CaseInsensitive))
        return false;
    position_ = start + literal.size();
    return true;
}

QString TextScanner::scanUpTo(const QString &literal)
{
    const qsizetype start = nextItem();
    const qsizetype found = text_.indexOf(literal, start, Qt::CaseInsensitive);
    const qsizetype end = found < 0 ? text_.size() : found;
    if (end > start)
        position_ = end;
    return text_.sliced(start, end - start);
}

bool TextScanner::vxw_intOrWildcardMatches(qint64 value)
{
    const std::optional<qint32> number = scanInt();
    return number ? *number == value : scanLiteral("*");
}

bool TextScanner::vxw_stringOrWildcardMatches(const QString &value)
{
    const QString field = scanUpTo(":");
    return !field.isEmpty() && (field == "*" || field.compare(value, Qt::CaseInsensitive) == 0);
}

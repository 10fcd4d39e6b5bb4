#pragma once

#include <QString>

#include <optional>

class QRegularExpression;

/// Reads a text item by item from its start. Blanks and line ends before an item are passed over. An item
/// that is not there is answered with nothing, or an empty text, and the next read starts at the same place.
class TextScanner
{
public:
    explicit TextScanner(const QString &text) : text_(text) {}

    /// A decimal number outside the range of the type counts as the nearest inside it.
    std::optional<qint32> scanInt();
    std::optional<double> scanDouble();
    QString scanLetters();

    /// Passes the literal, in any letter case, and answers whether it was there.
    bool scanLiteral(const QString &literal);
    /// The text before the literal, or all the rest when the literal does not follow.
    QString scanUpTo(const QString &literal);

    /// The fields of source descriptors, such as "12:*:Piano": each is passed whether it matches or not, and
    /// "*" matches anything. The ":" between them is left to the caller.
    bool vxw_intOrWildcardMatches(qint64 value);
    bool vxw_stringOrWildcardMatches(const QString &value);

private:
    /// Where the next item starts, after the blanks.
    qsizetype nextItem() const;
    QString scan(const QRegularExpression &pattern);

    QString text_;
    qsizetype position_ = 0;
};

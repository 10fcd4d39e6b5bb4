#pragma once

#include <QString>
#include <QVariant>

#include <concepts>
#include <initializer_list>
#include <variant>

namespace Platform
{

/// One value for a format. Implicit, so that calls read like those of any formatter.
class FormatValue
{
public:
    template <std::signed_integral T>
    FormatValue(T value) : value_(qint64(value))
    {
    }
    template <std::unsigned_integral T>
    FormatValue(T value) : value_(quint64(value))
    {
    }
    FormatValue(double value) : value_(value) {}
    FormatValue(const QString &value) : value_(value) {}
    FormatValue(const char *value) : value_(QString::fromUtf8(value)) {}
    FormatValue(const void *value) : value_("0x" + QString::number(quintptr(value), 16)) {}

    std::variant<qint64, quint64, double, QString> value_;
};

/// Fills a format's placeholders (%@, %s, %ld, %lu, %d, %u, %lld, %llu, %qX, %lX, %X, %x, %C, %c, %p, %f with
/// flags, widths and precisions, %1$@ and %%) with values. Formats are looked up, so they are never trusted:
/// a value of another kind is converted, a placeholder without a value stays as it is, a value without a
/// placeholder is left out.
QString formatted(const QString &format, std::initializer_list<FormatValue> values);

template <class... Values>
QString formatted(const QString &format, const Values &...values)
{
    return formatted(format, std::initializer_list<FormatValue>{FormatValue(values)...});
}

/// The text, or as much of it as fits into that many characters and a "…" at the end. What comes from
/// elsewhere can be of any length, and whoever shows it would lay it all out.
QString shortened(const QString &text, qsizetype length);

} // namespace Platform

#include "Basics/TypedNumber.h"

#include <QLocale>

#include <algorithm>
#include <cmath>

std::optional<double> typedNumber(const QString &text)
{
    const QLocale own;
    QLocale others[] = {QLocale::English, QLocale::German};
    if (own.groupSeparator() == ".") // Spanish parts no thousands before 10.000, but its users may
        std::ranges::reverse(others);
    // "0.125" is never 125.
    const auto firstDigit = std::ranges::find_if(text, [](QChar each) { return each.isDigit(); });
    const bool mayBeGrouped = firstDigit != text.end() && firstDigit->digitValue() > 0;
    for (QLocale language : {own, others[0], others[1]}) {
        if (!mayBeGrouped)
            language.setNumberOptions(QLocale::RejectGroupSeparator);
        bool isNumber = false;
        const double number = language.toDouble(text.trimmed(), &isNumber);
        if (isNumber && std::isfinite(number))
            return number;
    }
    return {};
}

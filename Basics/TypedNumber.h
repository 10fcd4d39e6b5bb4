#pragma once

#include <QString>

#include <optional>

/// The number that a user typed; nothing when it is none. Either sign may begin the fraction and part the
/// thousands. The user's language decides only where both readings fit, as in "1,500".
std::optional<double> typedNumber(const QString &text);

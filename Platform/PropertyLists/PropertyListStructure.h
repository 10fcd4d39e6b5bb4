#pragma once

#include <QVariant>

#include <optional>

namespace Platform
{

/// What no document gets near. What is written keeps to this too, so that it can be read again.
inline constexpr int deepestPropertyList =
    512; ///< dictionaries and arrays in each other, and the value inside
inline constexpr qsizetype largestPropertyList = 1 << 30;

std::optional<QVariant> binaryPropertyList(QByteArrayView data, const char *&problem);
/// XML, or the form before that.
std::optional<QVariant> textPropertyList(const QByteArray &data, const char *&problem);

} // namespace Platform

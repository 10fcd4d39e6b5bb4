#pragma once

#include <QVariant>

#include <optional>

namespace Platform
{

/// What no document gets near. What is written keeps to this too, so that it can be read again.
inline constexpr int deepestPropertyList =
    512; ///< dictionaries and arrays in each other, and the value inside
inline constexpr qsizetype largestPropertyList = 1 << 30;

/// libplist would make a tree of its own first, with a copy of an object for each reference to it.
std::optional<QVariant> binaryPropertyList(QByteArrayView data, const char *&problem);
/// libplist trusts what it reads, and it recurses. This looks at the text first and answers why libplist must
/// not see it, or null.
const char *problemInXml(QByteArrayView xml);

} // namespace Platform

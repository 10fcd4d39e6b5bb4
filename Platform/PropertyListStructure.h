#pragma once

#include <QByteArrayView>

namespace Platform
{

/// What no document gets near. What is written keeps to this too, so that it can be read again.
inline constexpr int deepestPropertyList =
    512; ///< dictionaries and arrays in each other, and the value inside
inline constexpr qsizetype largestPropertyList = 1 << 30;

/// libplist trusts what it reads: it copies an object again for each reference to it, and it recurses. This
/// looks at the data first and answers why libplist must not see it, or null.
const char *problemInPropertyList(QByteArrayView data);

} // namespace Platform

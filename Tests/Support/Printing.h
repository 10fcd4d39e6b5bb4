#pragma once

#include <QString>

#include <ostream>

/// How failed expectations show texts. Every test file includes this by itself.
inline void PrintTo(const QString &text, std::ostream *out) { *out << '"' << text.toStdString() << '"'; }

#pragma once

#include <QRegularExpression>

/// Names of another operating system.
inline const QRegularExpression &foreignWords()
{
    static const QRegularExpression words(
        R"(Apple|Finder|\bMac\b|macOS|OS X|System Preferences|/Library|Command-|Option-|[⌃⇧⌥⌘])");
    return words;
}

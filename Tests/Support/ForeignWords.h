#pragma once

#include <QRegularExpression>

/// Names of another operating system, and what is left when one was replaced carelessly.
inline const QRegularExpression &foreignWords()
{
    static const QRegularExpression words(
        R"(Apple|Finder|\bMac\b|macOS|OS X|System Preferences|/Library|Command-|Option-|[⌃⇧⌥⌘]|\ban [Ss]cript)");
    return words;
}

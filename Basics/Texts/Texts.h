#pragma once

#include <span>

/// The texts that the program shows, in English, by the numbers that the code calls them by. The English text
/// is the key of its translations: a change to it, even of a blank, loses them. Some numbers have no text.
struct NumberedText {
    int index;
    const char *english;
};
using TextTable = std::span<const NumberedText>;

extern const TextTable stringTexts;
extern const TextTable toolTipTexts;
extern const TextTable paletteTexts;
extern const TextTable elementTexts;
extern const TextTable toolbarTexts;

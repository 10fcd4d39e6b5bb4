#pragma once

#include <QtGlobal>

#include <string_view>

/// A text that the program shows, in English, with its number in its table. The English text is the key of
/// its translations: a change to it, even of a blank, loses them. Some numbers have no text.
struct NumberedText {
    int index;
    std::string_view english;
};

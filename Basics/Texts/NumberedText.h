#pragma once

#include <QtGlobal>

#include <string_view>

/// An English text with its number in its table. Few of them are shown, in the palette's rows: what else a
/// window says stands in its own code, in `localized("…")`. The English text is the key of its translations:
/// a change to it, even of a blank, loses them. Some numbers have no text.
struct NumberedText {
    int index;
    std::string_view english;
};

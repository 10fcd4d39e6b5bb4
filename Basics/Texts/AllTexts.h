#pragma once

#include "Basics/Texts/ElementTexts.h"
#include "Basics/Texts/OtherTexts.h"
#include "Basics/Texts/PaletteTexts.h"
#include "Basics/Texts/StringTexts.h"
#include "Basics/Texts/ToolTipTexts.h"
#include "Basics/Texts/ToolbarTexts.h"

// A new text of a window compiles nothing but windows again.
#ifdef QT_WIDGETS_LIB
#include "Basics/Texts/WindowTexts.h"
#endif

consteval bool standsInATable(std::string_view english)
{
    // The compiler runs this for every text of every source, so the lengths are compared first.
    const size_t length = english.size();
    const auto holds = [&](const auto &table) {
        for (const NumberedText &row : table)
            if (row.english.size() == length && row.english == english)
                return true;
        return false;
    };
    for (std::string_view other : otherTexts)
        if (other.size() == length && other == english)
            return true;
#ifdef QT_WIDGETS_LIB
    for (std::string_view other : windowTexts)
        if (other.size() == length && other == english)
            return true;
#endif
    return holds(elementTexts) || holds(stringTexts) || holds(toolTipTexts) || holds(paletteTexts) ||
           holds(toolbarTexts);
}

#include "Basics/Localizers.h"

#include "Basics/Texts/ElementTexts.h"
#include "Basics/Texts/PaletteTexts.h"
#include "Basics/Texts/StringTexts.h"
#include "Basics/Texts/ToolTipTexts.h"
#include "Basics/Texts/ToolbarTexts.h"
#include "Platform/Bundle.h"

#include <algorithm>
#include <span>

QString localized(KnownText text) { return text ? Platform::Bundle::localized(text.english()) : QString(); }

static QString localized(std::span<const NumberedText> table, qint64 index)
{
    if (index < 0 || index > table.back().index)
        return {};
    const auto row = std::ranges::find(table, index, &NumberedText::index);
    return row == table.end() ? QString("") : Platform::Bundle::localized(row->english.data());
}

QString StringLocalizer::stringWithIndex(qint64 index) { return localized(stringTexts, index); }
QString ToolTipLocalizer::stringWithIndex(qint64 index) { return localized(toolTipTexts, index); }
QString PaletteLocalizer::stringWithIndex(qint64 index) { return localized(paletteTexts, index); }
QString ElementLocalizer::stringWithIndex(qint64 index) { return localized(elementTexts, index); }
QString ToolbarLocalizer::stringWithIndex(qint64 index) { return localized(toolbarTexts, index); }

#include "Basics/Localizers.h"

#include "Basics/Texts/Texts.h"
#include "Platform/Bundle.h"

#include <algorithm>

static QString localized(const TextTable &table, qint64 index)
{
    if (index < 0 || index > table.back().index)
        return {};
    const auto row = std::ranges::find(table, index, &NumberedText::index);
    return row == table.end() ? QString("") : Platform::Bundle::localized(row->english);
}

QString StringLocalizer::stringWithIndex(qint64 index) { return localized(stringTexts, index); }
QString ToolTipLocalizer::stringWithIndex(qint64 index) { return localized(toolTipTexts, index); }
QString PaletteLocalizer::stringWithIndex(qint64 index) { return localized(paletteTexts, index); }
QString ElementLocalizer::stringWithIndex(qint64 index) { return localized(elementTexts, index); }
QString ToolbarLocalizer::stringWithIndex(qint64 index) { return localized(toolbarTexts, index); }

#pragma once

#include <QString>

/// The program's texts in the user's language, by their numbers. A number that has no text gives an empty
/// one, a number past the end of its table a null one. Many are formats for `Platform::formatted`.
namespace StringLocalizer
{
QString stringWithIndex(qint64 index);
}
namespace ToolTipLocalizer
{
QString stringWithIndex(qint64 index);
}
namespace PaletteLocalizer
{
QString stringWithIndex(qint64 index);
}
namespace ElementLocalizer
{
QString stringWithIndex(qint64 index);
}
namespace ToolbarLocalizer
{
QString stringWithIndex(qint64 index);
}

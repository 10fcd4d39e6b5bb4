#pragma once

#include "Platform/TextFormat.h"

// The release build checks the texts. Elsewhere a new one compiles only what shows it.
#ifdef CHECK_TEXTS
#include "Basics/Texts/AllTexts.h"
#else
consteval bool standsInATable(const char *) { return true; }
#endif

/// An English text of the tables in Basics/Texts, or none. It is made from a literal, and one that stands in
/// no table does not compile for release.
class KnownText
{
public:
    constexpr KnownText() = default;
    consteval KnownText(const char *english) : english_(english)
    {
        if (!standsInATable(english))
            thisTextStandsInNoTable();
    }

    constexpr explicit operator bool() const { return english_; }
    constexpr const char *english() const { return english_; }

private:
    static void thisTextStandsInNoTable() {} // not constexpr, so the compiler refuses the call
    const char *english_ = nullptr;
};

/// The text in the user's language: `localized("Cancel")`.
QString localized(KnownText text);
/// The same with its placeholders filled: `localized("Duration: %@", seconds)`.
template <class... Values>
QString localized(KnownText format, const Values &...values)
{
    return Platform::formatted(localized(format), values...);
}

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

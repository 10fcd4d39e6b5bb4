#include "Basics/Localizers.h"
#include "Basics/Texts/ElementTexts.h"
#include "Basics/Texts/HelpTexts.h"
#include "Basics/Texts/PaletteTexts.h"
#include "Basics/Texts/StringTexts.h"
#include "Basics/Texts/ToolTipTexts.h"
#include "Basics/Texts/ToolbarTexts.h"
#include "Support/ForeignWords.h"

#include <gtest/gtest.h>

TEST(Localizers, answerTheTextOfEachNumber)
{
    const struct {
        QString (*localizer)(qint64);
        qint64 index;
        const char *text;
    } cases[] = {
        {StringLocalizer::stringWithIndex, 22, "\"%@\""},
        {StringLocalizer::stringWithIndex, 206, "Disable Virtual Keyboard"},
        {ToolTipLocalizer::stringWithIndex, 110, "Group: "},
        {ToolTipLocalizer::stringWithIndex, 353,
         "Round the result to the next higher whole number\n\"0.5\" becomes \"1\"\n\"-0.5\" becomes \"0\""},
        {ToolTipLocalizer::stringWithIndex, 621, "Set the button backlights using the current settings"},
        {PaletteLocalizer::stringWithIndex, 2, "ON — OFF"},
        {PaletteLocalizer::stringWithIndex, 262, "No Compatible X-keys Devices Attached"},
        {ElementLocalizer::stringWithIndex, 126, "   —   Note #%lu"},
        {ElementLocalizer::stringWithIndex, 308,
         "Update the output value of this block when the device sends…"},
        {ToolbarLocalizer::stringWithIndex, 21, "Check for Updates"},
    };
    for (const auto &[localizer, index, text] : cases)
        EXPECT_EQ(localizer(index).toStdString(), text);
}

TEST(Localizers, tellAMissingTextFromANumberPastTheEnd)
{
    EXPECT_TRUE(StringLocalizer::stringWithIndex(0).isEmpty());
    EXPECT_FALSE(StringLocalizer::stringWithIndex(0).isNull());
    EXPECT_FALSE(PaletteLocalizer::stringWithIndex(6).isNull());

    EXPECT_TRUE(StringLocalizer::stringWithIndex(-1).isNull());
    EXPECT_TRUE(StringLocalizer::stringWithIndex(207).isNull());
    EXPECT_TRUE(ToolTipLocalizer::stringWithIndex(622).isNull());
    EXPECT_TRUE(PaletteLocalizer::stringWithIndex(263).isNull());
    EXPECT_TRUE(ElementLocalizer::stringWithIndex(309).isNull());
    EXPECT_TRUE(ToolbarLocalizer::stringWithIndex(22).isNull());
}

TEST(Localizers, noTextIsShownWithANameOfTheOtherSystem)
{
    std::vector<std::string_view> all;
    for (const auto table : std::initializer_list<std::span<const NumberedText>>{
             elementTexts, paletteTexts, stringTexts, toolTipTexts, toolbarTexts})
        for (const NumberedText &row : table)
            all.push_back(row.english);
    for (const HelpText &row : helpTexts)
        all.insert(all.end(), {row.english, row.title ? row.title : ""});

    for (const std::string_view english : all)
        EXPECT_FALSE(QString::fromUtf8(english).contains(foreignWords())) << english;
}

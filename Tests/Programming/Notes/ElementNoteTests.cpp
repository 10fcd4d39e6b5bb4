#include "Support/Programming.h"

#include "Basics/CorvaneUndoManager.h"
#include "Platform/Log.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Notes/ElementNote.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

std::shared_ptr<ActionElement> blockWithNote(const QVariant &note)
{
    return ActionElement::actionElementWithDictionary({{"Type", "NOT"}, {"Note", note}});
}

TEST(AttributedText, ComesBackFromRTFAndSurvivesItsBeingCutOff)
{
    AttributedText text("{a}\\ \t1\n\n", {});
    text.append("Größe 😀", {"Some Font", 10.5, true, true, true, true, 0x102030, TextAlignment::Right});
    const QByteArray data = text.rtf();
    EXPECT_EQ(AttributedText::fromRTF(data), text);
    for (qsizetype length = 0; length < data.size(); ++length)
        EXPECT_FALSE(AttributedText::fromRTF(data.left(length)));
}

TEST(AttributedText, ReadsWhatOtherProgramsWrite)
{
    const auto text = AttributedText::fromRTF(R"({\rtf1\ansi{\fonttbl\f0\fswiss\fcharset0 One;\f1\fnil Two;}
{\colortbl;\red255\green0\blue16;}{\*\unknown;;}{\info{\title no}}
\pard\tx560\qc\f1\fs20 \cf1 caf\'e9 \'93\uc0\u8594 \
{\b\fs99999 x}y})");
    ASSERT_TRUE(text);
    EXPECT_EQ(text->string(), "café “→\nxy");
    const TextStyle style{.fontName = "Two", .color = 0xFF0010};
    EXPECT_TRUE(text->runs().first().style == style && text->runs().last().style == style);
    EXPECT_EQ(text->runs()[1].style.fontSize, 288);
}

TEST(ElementNote, OneThatCannotBeReadLeavesItsBlock)
{
    const LogCapture log;
    for (const QVariant &note : {QVariant("text"), QVariant(QVariantMap{{"Text", "a"}, {"Offset", 3}}),
                                 QVariant(QVariantMap{{"Text", "a"}, {"TextData", "b"}})}) {
        const auto block = blockWithNote(note);
        ASSERT_TRUE(block);
        EXPECT_FALSE(block->dictRepresentation().contains("Note"));
    }
    const auto block =
        blockWithNote(QVariantMap{{"TextData", QByteArray("?")}, {"Text", " old\n"}, {"Visible", "YES"}});
    EXPECT_TRUE(block->shownNote());
    EXPECT_EQ(block->noteToolTip(), "Note: old");
}

TEST(ElementNote, WhatItCannotShowReturnsWhenAnEditIsUndone)
{
    const QByteArray data = R"({\rtf1\ansi\li720 indented})";
    const auto block = blockWithNote(QVariantMap{{"TextData", data}});
    QVariantMap before;
    block->note()->addPropertiesToDictionary(before);
    block->note()->setProperties({{"AttributedText", QVariant::fromValue(AttributedText("other", {}))}});
    EXPECT_NE(block->note()->dictRepresentation()["TextData"], data);
    block->note()->setProperties(before);
    EXPECT_EQ(block->note()->dictRepresentation()["TextData"], data);
}

TEST(ElementNote, TakesAPlainColourFromAnotherSystemsArchive)
{
    for (const auto &[key, components, green] : std::vector<std::tuple<QString, QByteArray, double>>{
             {"NSRGB", "1 0.5 0", 0.5},
             {"NSRGB", "0.1234567891 0.25 0.1234567891 0.5", 0.25},
             {"NSWhite", "0.75", 0.75}}) {
        const QVariantList objects{"$null", QVariantMap{{"NSColorSpace", 1}, {key, components + '\0'}}};
        const auto block = blockWithNote(
            QVariantMap{{"UseCustomBackgroundColor", true},
                        {"BackgroundColorData", *dataFromPropertyList(QVariantMap{{"$objects", objects}})}});
        const auto color = block->note()->customBackgroundColor();
        ASSERT_TRUE(color) << components.constData();
        EXPECT_EQ(color->rgba()->green, green);
    }
}

TEST(ElementNote, TheStyleOfOlderReleasesFillsWhatTheUserHasNotChosen)
{
    TextStyle style{.fontName = "Old", .fontSize = 14, .color = 0x102030, .alignment = TextAlignment::Right};
    UserDefaults::start("Editor", {});
    UserDefaults::setValue("ElementNote_DefaultStyleData", AttributedText("sample", style).rtf());
    UserDefaults::setValue("ElementNote_DefaultFontSize", 9);
    style.fontSize = 9;
    EXPECT_EQ(ElementNote::attributesForNewNote(), style);
    EXPECT_FALSE(UserDefaults::value("ElementNote_DefaultStyleData").isValid());
    EXPECT_EQ(ElementNote::attributesForNewNote(), style);
}

TEST(ElementNote, IsEditedUndoablyAndSaved)
{
    const auto block = blockWithNote(QVariantMap{{"Text", "old"}});
    const auto note = block->note();
    const QVariantMap before = block->dictRepresentation();
    const Color red(Color::CalibratedRGB, {1, 0, 0, 0.5});
    note->doChange("AttributedText", QVariant::fromValue(AttributedText("new", {.bold = true})));
    note->doChange("BackgroundColor", red.vxw_archivedData());
    note->doChange("UseCustomBackgroundColor", true);
    note->doMoveToLocationInWorkspace({5, 5});

    const auto copy = ActionElement::actionElementWithDictionary(block->dictRepresentation());
    EXPECT_EQ(PropertyHolder::commonPropertiesOfObjects({note, copy->note()}).size(), 6);
    EXPECT_TRUE(copy->note()->customBackgroundColor()->vxw_isEqualToColor(red));

    CorvaneUndoManager::currentUndoManager()->endTurn();
    CorvaneUndoManager::currentUndoManager()->undo();
    EXPECT_EQ(block->dictRepresentation(), before);
}

} // namespace

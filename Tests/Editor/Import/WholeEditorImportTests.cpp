#include "Basics/CorvanePrefs.h"

#include "Editor/WholeEditor.h"

TEST_F(WholeEditor, AFileIsImportedAtTheStartAndByASecondStartAndBothCopiesWork)
{
    CorvanePrefs::sharedPrefs().outputClear = false;
    CorvanePrefs::sharedPrefs().hideUtilityWindows = false;
    ASSERT_TRUE(CorvanePrefs::sharedPrefs().writeToDisk(true));
    storeProgramming(R"(group Game
virtual Stick VirtualJoystick
page Keys
block five Button control=pad:9/5
block fire VirtualButton control=Stick:9/1
block first BooleanGroup Identifiers=["77"]
block text "Keyboard String" "True Text"=on "False Text"=off
wire five>fire
wire five>first>text
block six Button control=pad:9/6
block second BooleanGroup Identifiers=["77"]
block run AppleScript Source="#!/bin/sh\nrun"
wire six>second>run
end)");
    const QString folder = Folders::home() + ('/' + QString(200, u'd')).repeated(3);
    ASSERT_TRUE(QDir().mkpath(folder));
    const QVariantMap item{{"ScratchpadContent", ProgrammingDocument::read().dictionaries}};
    const QVariantMap sharedValue{{"Identifier", 77}, {"Name", "Choice"}};
    ASSERT_TRUE(writePropertyListFile(
        folder + "/My Game.gantx",
        QVariantMap{{"Collection", QVariantList{item}},
                    {"SharedValue", QVariantMap{{"ValueDefinitions", QVariantList{sharedValue}}}}}));
    storeProgramming("page Mine");

    const auto savedCopies = [&] {
        focus(shown().front());
        press({XK_Control_L, XK_s});
        return std::ranges::count_if(ProgrammingDocument::read().dictionaries, [](const QVariant &each) {
            return each.toMap()["Title"] == "Imported from 'My Game.gantx'";
        });
    };
    const auto agree = [&](int copies) {
        AWAIT(shown().size() == 2 && shown().front().frame.width() > 800);
        const Shown question = latestOf(2);
        const auto isAnswered = [&] { // once the file is read
            if (hasKeyboard(question))
                press({XK_Return});
            return shown().size() == 1;
        };
        AWAIT(isAnswered());
        AWAIT(savedCopies() == copies);
    };
    editor.emplace(editorProgram,
                   QStringList{"--simulated", folder + "/My Game.gantx", "-EditorDelegate_PaletteWindowState",
                               "none", "-EditorDelegate_InspectorWindowState", "none"} +
                       logToTest);
    ASSERT_NO_FATAL_FAILURE(agree(1));
    const QString testFolder = QDir::currentPath();
    QDir::setCurrent(folder);
    EXPECT_TRUE(Program(editorProgram, {"My Game.gantx"}).endsWell());
    QDir::setCurrent(testFolder);
    ASSERT_NO_FATAL_FAILURE(agree(2));
    press({XK_Control_L, XK_z});
    AWAIT(savedCopies() == 1);
    press({XK_Control_L, XK_Shift_L, XK_z});
    AWAIT(savedCopies() == 2);

    for (const int row : {3, 1})
        click(shown().front().frame.topLeft() + QPoint(205, 73 + 26 * row)); // the groups' check boxes
    const Shown output = latestOf(2);
    AWAIT(textIn(output).count("(Stick appears)") == 2);
    const auto cameTwice = [&](const char *text) { return textIn(output).count(text) == 2; };
    press({XK_5});
    AWAIT(cameTwice("(Stick 09:01 0)") && cameTwice("on"));
    EXPECT_FALSE(textIn(output).contains("off"));
    press({XK_6});
    AWAIT(cameTwice("(script run)") && cameTwice("off"));
}

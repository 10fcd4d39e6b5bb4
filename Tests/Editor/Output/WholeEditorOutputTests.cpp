#include "Basics/CorvanePrefs.h"

#include "Editor/WholeEditor.h"

namespace
{

void keepOutput()
{
    CorvanePrefs::sharedPrefs().outputClear = false;
    CorvanePrefs::sharedPrefs().hideUtilityWindows = false;
    ASSERT_TRUE(CorvanePrefs::sharedPrefs().writeToDisk(true));
}

} // namespace

TEST_F(WholeEditor, WhatBlocksTypeIsInTheOutputWindowAndDoesNotActOnThePage)
{
    // This X server has no devices, so it is a program's start that sets the blocks off.
    const QString path = formatted("%@/typing%lld", Folders::home(), QCoreApplication::applicationPid());
    ASSERT_TRUE(QFile::copy("/bin/sleep", path));
    keepOutput();
    // Delete, Ctrl+N, the menu key and Ctrl+Q come first.
    storeProgramming(QString(R"(page Keys
block runs Application Path="%1" Layer=0
block keys "Keyboard Keys" "True Keys"=[65612, 76, 65760, 65553, 17, 224, 65637, 101, 65760, 65556, 20, 224]
block text "Keyboard String" "True Text"="Hello,\nWorld 12!"
wire runs>keys>text)")
                         .arg(path));
    ASSERT_NO_FATAL_FAILURE(startEditor());
    const Shown mainWindow = shown().front();
    click(mainWindow.frame.center() + QPoint(0, 100));
    press({XK_Control_L, XK_a});

    const Program trigger(path, {"120"});
    AWAIT(shown().size() == 2);
    const Shown output = shown().back();
    AWAIT(textIn(output) == "Hello,\nWorld 12!");
    EXPECT_TRUE(shown(true).empty());
    closeMainWindow(); // which would ask if anything had changed
    EXPECT_TRUE(editor->endsWell());
}

TEST_F(WholeEditor, TheKeysOfTheTopRowHoldTheButtonsOfTheSimulatedPad)
{
    keepOutput();
    storeProgramming(R"(page Keys
block key Button control=pad:9/8
block text "Keyboard String" "True Text"="down\n" "False Text"=up
block other Button control=pad:9/2
block copy SingleKey "True Keys"=[65760, 65542] "False Keys"=[6, 224] OneShot=true
wire key>text
wire other>copy)");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    AWAIT((press({XK_2}), shown().size() == 2)); // the pad may not be there yet
    const Shown output = shown().back();
    AWAIT(textIn(output).startsWith("(Ctrl+C)"));

    // Reading the text selects it, but what follows comes behind it.
    hold(XK_8, true);
    AWAIT(textIn(output).endsWith("(Ctrl+C)down\n"));
    hold(XK_8, false);
    AWAIT(textIn(output).endsWith("(Ctrl+C)down\nup"));

    hold(XK_8, true);
    AWAIT(textIn(output).endsWith("updown\n"));
    const QImage before = picture().copy(output.frame);
    focus({None, {}});
    hold(XK_8, false); // which the editor doesn't hear
    AWAIT(picture().copy(output.frame) != before);
    AWAIT(textIn(output).endsWith("updown\nup"));
}

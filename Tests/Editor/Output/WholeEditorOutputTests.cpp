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

QString programForTrigger()
{
    const QString path = formatted("%@/typing%lld", Folders::home(), QCoreApplication::applicationPid());
    QFile::copy("/bin/sleep", path);
    return path;
}

} // namespace

TEST_F(WholeEditorFocus, WhatBlocksTypeIsInTheOutputWindowAndDoesNotActOnThePage)
{
    // This X server has no devices, so it is a program's start that sets the blocks off.
    const QString path = programForTrigger();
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
    const Shown output = latestOf(2);
    AWAIT(textIn(output) == "Hello,\nWorld 12!");
    EXPECT_TRUE(shown(true).empty());
    closeMainWindow(); // which would ask if anything had changed
    EXPECT_TRUE(editor->endsWell());
}

TEST_F(WholeEditorFocus, WhatTheUserTypesMeanwhileStaysInTheField)
{
    const QString path = programForTrigger();
    keepOutput();
    storeProgramming(QString(R"(page Keys
block key Button control=pad:9/1 Location="{100, 40}"
block script AppleScript Location="{100, 240}"
block runs Application Path="%1" Layer=0 Location="{400, 40}"
block text "Keyboard String" "True Text"="abababababababababab" "Limit Key Speed"=true "Keys Per Second"=20 Location="{400, 240}"
wire runs>text)")
                         .arg(path));
    ASSERT_NO_FATAL_FAILURE(startEditor());
    ASSERT_NO_FATAL_FAILURE(clickIntoScript());
    const Shown mainWindow = shown().front();

    const Program trigger(path, {"120"});
    AWAIT(shown().size() == 2);
    for (int i = 0; i < 20; ++i) {
        press({XK_a});
        QThread::msleep(20);
    }
    std::vector<Shown> windows = shown();
    const Shown output = *std::ranges::find_if(
        windows, [&](const Shown &window) { return titleOf(window).startsWith("Output"); });
    const auto hasBlockEnded = [&] {
        const QImage before = picture(output.frame);
        QThread::msleep(500);
        return picture(output.frame) == before;
    };
    AWAIT(hasBlockEnded());
    // Here both press the keys of one keyboard. Where two presses meet, one can be lost or change sides.
    const auto hasAboutTwenty = [](const QString &text) { return std::abs(text.size() - 20) <= 5; };
    AWAIT(hasAboutTwenty(textIn(output)));
    AWAIT(hasAboutTwenty(textIn(mainWindow)));
}

TEST_F(WholeEditorFocus, TheKeysOfTheTopRowHoldTheButtonsOfTheSimulatedPad)
{
    keepOutput();
    storeProgramming(R"(page Keys
block key Button control=pad:9/8
block text "Keyboard String" "True Text"="drücken\n" "False Text"=up
block other Button control=pad:9/2
block undo SingleKey "True Keys"=[65760, 65564] "False Keys"=[28, 224] OneShot=true
wire key>text
wire other>undo)");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    ASSERT_EQ(QProcess::execute("setxkbmap", {"de"}), 0); // its keys are those of this keyboard
    AWAIT((press({XK_2}), shown().size() == 2));          // the pad may not be there yet
    const Shown output = latestOf(2);
    AWAIT(textIn(output).startsWith("(Ctrl+Z)"));

    // Reading the text selects it, but what follows comes behind it.
    hold(XK_8, true);
    AWAIT(textIn(output).endsWith("(Ctrl+Z)drücken\n"));
    hold(XK_8, false);
    AWAIT(textIn(output).endsWith("(Ctrl+Z)drücken\nup"));

    hold(XK_8, true);
    AWAIT(textIn(output).endsWith("updrücken\n"));
    hold(XK_8, false);
    press({XK_2}); // at once
    AWAIT(textIn(output).endsWith("updrücken\nup(Ctrl+Z)"));

    hold(XK_8, true);
    AWAIT(textIn(output).endsWith("(Ctrl+Z)drücken\n"));
    const QImage before = picture(output.frame);
    focusOtherProgram();
    hold(XK_8, false); // which the editor doesn't hear
    AWAIT(picture(output.frame) != before);
    AWAIT(textIn(output).endsWith("(Ctrl+Z)drücken\nup"));
}

#include "Programming/Notes/ElementNote.h"

#include "Editor/WholeEditor.h"

/// With it on the page, Backspace would delete the block.
TEST_F(WholeEditorFocus, TheKeyboardIsBackInTheInspectorAfterWhateverTookIt)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    click(*outputOfDeviceBlock() - QPoint(50, 12));
    press({XK_Control_L, XK_Shift_L, XK_i}); // its note
    Shown inspector;
    const auto noteIn = [](const Shown &window) { return window.frame.topLeft() + QPoint(130, 180); };
    AWAIT((inspector = latestOf(2), picture().pixelColor(noteIn(inspector)) == QColor(185, 185, 185)));
    const auto savedNote = [&] {
        press({XK_Control_L, XK_s});
        const auto blocks = storedPages().front()->elements();
        return blocks.empty() ? QString("no block") : blocks.front()->note()->attributedText().string();
    };
    click(noteIn(inspector));
    AWAIT(hasKeyboard(inspector));
    press({XK_a});
    AWAIT(savedNote() == "a");

    const Shown mainWindow = shown().front();
    const auto leaveByEscape = [&] {
        AWAIT(hasKeyboard(latestOf(3)));
        press({XK_Escape});
    };
    const QString file = Folders::home() + "/Empty.gantx";
    ASSERT_TRUE(writePropertyListFile(file, QVariantMap()));
    const std::pair<const char *, std::function<void()>> interruptions[] = {
        {"Font…",
         [&] {
             click(inspector.frame.bottomLeft() + QPoint(50, -110));
             AWAIT(hasKeyboard(latestOf(3)));
             press({XK_Return});
         }},
        {"another program",
         [&] {
             focusOtherProgram();
             AWAIT(shown().size() == 1);
             askWindowManager("_NET_ACTIVE_WINDOW", mainWindow); // as Alt+Tab does
         }},
        {"Help",
         [&] {
             press({XK_Alt_L, XK_h});
             choose({0});
             leaveByEscape();
         }},
        {"a file to import",
         [&] {
             focusOtherProgram();
             EXPECT_TRUE(Program(editorProgram, {file}).endsWell());
             leaveByEscape();
         }},
        {"the menu bar",
         [&] {
             click(mainWindow.frame.topLeft() + QPoint(15, 10));
             AWAIT(shown(true).size() == 1);
             press({XK_Escape});
         }},
        {"the question whether to save",
         [&] {
             press({XK_x});
             press({XK_Control_L, XK_q});
             leaveByEscape();
         }},
    };
    for (char letter = 'b'; const auto &[name, interrupt] : interruptions) {
        SCOPED_TRACE(name);
        ASSERT_NO_FATAL_FAILURE(interrupt());
        AWAIT(shown().size() == 2 && hasKeyboard(inspector));
        press({XK_Control_L, XK_a});
        press({XK_BackSpace});
        press({KeySym(letter)});
        AWAIT(savedNote() == QString(letter));
        ++letter;
    }
}

TEST_F(WholeEditorFocus, AClickBackIntoTheEditorChoosesTheWindow)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const QPoint block = *outputOfDeviceBlock() - QPoint(50, 12);
    for (const size_t windows : {2, 3}) {
        press({XK_Alt_L, XK_i});
        choose({3}); // New Inspector Window
        AWAIT(hasKeyboard(latestOf(windows)));
    }
    focusOtherProgram();
    AWAIT(shown().size() == 1);
    click(block);
    AWAIT(shown().size() == 3);
    press({XK_Delete});
    AWAIT((press({XK_Control_L, XK_s}), storedPages().front()->elements().empty()));
    EXPECT_TRUE(hasKeyboard(shown().front()));
}

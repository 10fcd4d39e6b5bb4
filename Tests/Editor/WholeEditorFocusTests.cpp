#include "Programming/Notes/ElementNote.h"

#include "Editor/WholeEditor.h"

/// With it on the page, Backspace would delete the block.
TEST_F(WholeEditorFocus, TheKeyboardIsBackInTheInspectorAfterItsDialog)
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

    click(inspector.frame.bottomLeft() + QPoint(50, -110)); // Font…
    AWAIT(hasKeyboard(latestOf(3)));
    press({XK_Return});
    AWAIT(shown().size() == 2 && hasKeyboard(inspector));
    press({XK_Control_L, XK_End});
    press({XK_BackSpace});
    press({XK_b});
    AWAIT(savedNote() == "b");
}

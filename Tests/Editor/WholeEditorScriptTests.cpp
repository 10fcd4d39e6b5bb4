#include "Editor/WholeEditor.h"

TEST_F(WholeEditor, AScriptIsSavedWhileItIsStillBeingTyped)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block run AppleScript Location=\"{100, 240}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    click(*outputOfDeviceBlock() + QPoint(50, 190));
    press({XK_Control_L, XK_i});
    AWAIT(shown().size() == 2);
    const Shown inspector = shown().back();
    const QPoint field = inspector.frame.topLeft() + QPoint(200, 240);
    AWAIT(picture().pixelColor(field) == Qt::white);
    focus(inspector);
    click(field);
    for (const KeySym key : {XK_d, XK_a, XK_t, XK_e})
        press({key});
    press({XK_Control_L, XK_s});
    AWAIT(std::ranges::any_of(storedPages().front()->elements(), [](const auto &block) {
        return block->dictRepresentation()["Source"] == "date";
    }));
    press({XK_Control_L, XK_q});
    EXPECT_TRUE(editor->endsWell());
}

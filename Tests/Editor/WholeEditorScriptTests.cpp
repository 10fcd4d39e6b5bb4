#include "Editor/WholeEditor.h"

TEST_F(WholeEditor, AScriptIsSavedWhileItIsStillBeingTyped)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block run AppleScript Location=\"{100, 240}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    ASSERT_NO_FATAL_FAILURE(clickIntoScript());
    for (const KeySym key : {XK_d, XK_a, XK_t, XK_e})
        press({key});
    press({XK_Control_L, XK_s});
    AWAIT(std::ranges::any_of(storedPages().front()->elements(), [](const auto &block) {
        return block->dictRepresentation()["Source"] == "date";
    }));
    press({XK_Control_L, XK_q});
    EXPECT_TRUE(editor->endsWell());
}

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

TEST_F(WholeEditorFocus, UndoFromTheMenuTakesBackAHalfTypedScriptAndNotTheEditBeforeIt)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block run AppleScript Location=\"{100, 240}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const auto savedScripts = [&] {
        press({XK_Control_L, XK_s});
        QStringList scripts;
        for (const auto &block : storedPages().front()->elements())
            if (const QVariantMap stored = block->dictRepresentation(); stored["Type"] == "AppleScript")
                scripts << stored["Source"].toString();
        return scripts;
    };
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    click(*outputOfDeviceBlock() + QPoint(50, 190));
    press({XK_Control_L, XK_c});
    press({XK_Control_L, XK_v});
    AWAIT(savedScripts().size() == 2);

    ASSERT_NO_FATAL_FAILURE(clickIntoScript());
    for (const KeySym key : {XK_d, XK_a, XK_t, XK_e})
        press({key});
    click(shown().front().frame.topLeft() + QPoint(50, 10)); // Edit
    ASSERT_NO_FATAL_FAILURE(choose({1}));
    EXPECT_EQ(savedScripts(), QStringList({"", ""}));
}

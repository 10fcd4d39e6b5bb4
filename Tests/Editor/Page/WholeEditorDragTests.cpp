#include "Editor/WholeEditor.h"

/// The inspector stands beside the page, and shows another block that could take the control.
TEST_F(WholeEditorFocus, OnlyACopyLeavesThePageForTheInspector)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block other Button control=pad:9/2 Location=\"{100, 340}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const QPoint key = placeOfDeviceBlock();
    const auto saved = [&](size_t block) {
        press({XK_Control_L, XK_s});
        const auto blocks = storedPages().front()->elements();
        return blocks.size() == 2 ? blocks[block]->dictRepresentation() : QVariantMap();
    };
    const auto buttonOfOther = [&] {
        return saved(1)["HIDElementAttributes"].toMap()["HIDElementUsage"].toInt();
    };
    click(key + QPoint(0, 300));
    press({XK_Control_L, XK_i});
    placeOf("Product"); // the form of the page has a name, too
    const QPoint control = placeOf("Name").center();

    hold(XK_Super_L, true);
    mouse(key, Button1, true);
    // A picture below the pointer tells that the drag has begun.
    AWAIT((moveMouse(control - QPoint(1, 0)), moveMouse(control), shown(true).size() == 1));
    mouse(control, Button1, false);
    hold(XK_Super_L, false);
    AWAIT(buttonOfOther() == 1);
    EXPECT_EQ(saved(0)["Location"], "{100, 40}");
    press({XK_Control_L, XK_z});
    AWAIT(buttonOfOther() == 2);

    click(key + QPoint(0, 300));
    drag(key, control);
    AWAIT(saved(0)["Location"] != "{100, 40}");
    EXPECT_EQ(buttonOfOther(), 2);
    press({XK_Control_L, XK_z});
    AWAIT(saved(0)["Location"] == "{100, 40}");
}

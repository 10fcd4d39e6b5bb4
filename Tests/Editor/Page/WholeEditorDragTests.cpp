#include "Editor/WholeEditor.h"

/// On its way it always crosses the inspector, which takes blocks of devices.
TEST_F(WholeEditorFocus, ADraggedBlockLiesWhereThePageShowedItLastUnlessAnInspectorTakesIt)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const QPoint start = *outputOfDeviceBlock(), step(100, 200), grip(-50, -12);
    const auto isAt = [&](const QPoint &place) {
        const auto output = outputOfDeviceBlock();
        return output && (*output - place).manhattanLength() < 9; // a selected block has a glow
    };
    // Until the drag has ended no command counts, and the screen may be as it was before.
    const auto isSavedAt = [&](const QPoint &way) {
        press({XK_Control_L, XK_s});
        const auto blocks = storedPages().front()->elements();
        return blocks.size() == 1 &&
               (blocks.front()->locationInWorkspace() - QPointF(100, 40) - way).manhattanLength() < 9;
    };
    press({XK_Control_L, XK_i});
    click(start + QPoint(50, -12)); // for the inspector, which stays with that during a drag
    const QPoint device = placeOf("Product").center();
    const QRect page = placeOf("Page"), heading = placeOf("Inspector");
    const struct {
        const char *end;
        QPoint place, way;
        bool isCancelled = false;
    } cases[] = {
        {"the page", start + 2 * step, 2 * step},
        {"a scroll bar", QPoint(page.right() - 5, start.y() + 100) - grip, step},
        {"the outline", placeOf("Programming").center(), step},
        {"nothing", heading.topLeft() + QPoint(100, 10) - grip, step},
        {"the inspector", device, {}},
        {"Escape", start + step, {}, true},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.end);
        mouse(start + grip, Button1, true);
        moveMouse(start + step + grip);
        AWAIT(isAt(start + step));
        moveMouse(device);
        AWAIT(shown(true).size() == 1); // the picture below the pointer
        moveMouse(each.place + grip);
        if (each.isCancelled)
            press({XK_Escape});
        mouse(each.place + grip, Button1, false);
        AWAIT(shown(true).empty());
        AWAIT(isSavedAt(each.way));
        AWAIT(isAt(start + each.way));
        if (!each.way.isNull())
            press({XK_Control_L, XK_z});
        AWAIT(isAt(start));
    }
}

/// The inspector gives both blocks the control of the first, while the page still shows them elsewhere.
TEST_F(WholeEditorFocus, UndoingWhatAnInspectorDidWithDraggedBlocksLeavesThemInTheirPlace)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block other Button control=pad:9/2 Location=\"{100, 340}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const QPoint start = *outputOfDeviceBlock(), grip(-50, -12);
    const auto saved = [&] {
        press({XK_Control_L, XK_s});
        return storedPages().front()->elements().back()->dictRepresentation();
    };
    const auto savedButton = [&] {
        return saved()["HIDElementAttributes"].toMap()["HIDElementUsage"].toInt();
    };
    click(start + QPoint(50, -12));
    press({XK_Control_L, XK_a});
    press({XK_Control_L, XK_i});
    const QPoint control = placeOf("Name").center();
    mouse(start + grip, Button1, true);
    moveMouse(start + grip + QPoint(100, 100));
    AWAIT(outputOfDeviceBlock().value_or(start).y() > start.y() + 50);
    // The inspector may still be filling. A picture below the pointer tells that it would take the blocks.
    AWAIT((moveMouse(control - QPoint(1, 0)), moveMouse(control), shown(true).size() == 1));
    mouse(control, Button1, false);
    AWAIT(savedButton() == 1);
    press({XK_Control_L, XK_z});
    AWAIT(savedButton() == 2);
    EXPECT_EQ(saved()["Location"], "{100, 340}");
}

#include "Devices/Types/KnownDevicesController.h"

#include "Editor/WholeEditor.h"

TEST_F(WholeEditor, AUserNamesThePressedButtonAndItsBlockKeepsTheName)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/2 Location=\"{100, 40}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const auto face = [&] {
        return picture(QRect(outputOfDeviceBlock().value_or(QPoint()) - QPoint(60, 16), QSize(120, 10)));
    };
    const QImage unnamed = face();

    const QPoint corner = shown().front().frame.topLeft();
    click(corner + QPoint(100, 41));
    ASSERT_NO_FATAL_FAILURE(choose({1})); // Device Types
    click(corner + QPoint(100, 76));
    // By the names, the check box and the table to the box that switches following on.
    for (const KeySym key : {XK_Tab, XK_Tab, XK_Tab, XK_Tab, XK_Tab, XK_space})
        press({key});
    press({XK_2});
    const auto hasSelectedRow = [&] {
        const QImage screen = picture();
        for (int y = 190; y < 300; ++y)
            if (screen.pixelColor(corner + QPoint(520, y)).hsvSaturation() > 100)
                return true;
        return false;
    };
    AWAIT(hasSelectedRow());
    for (const KeySym key : {XK_Tab, XK_Tab, XK_g, XK_o})
        press({key});
    press({XK_Control_L, XK_q}); // the name is still being typed
    ASSERT_TRUE(editor->endsWell());

    KnownDevicesController &known = KnownDevicesController::sharedController();
    known.rebuild();
    EXPECT_EQ(known.deviceTypesByStandardName().at(0).front()->elementTypeForUsagePage(9, 2, false)->name(),
              "go");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    EXPECT_FALSE(looksAlike(face(), unnamed));
}

#include "Basics/CorvanePrefs.h"
#include "Programming/Output/SingleKeyEvent.h"

#include "Editor/WholeEditor.h"

TEST_F(WholeEditor, AShortcutIsDraggedFromTheKeystrokesPaletteOntoAPageInEachLayout)
{
    for (const quint32 keyboard : {CorvanePrefs::ANSI, CorvanePrefs::ISO, CorvanePrefs::JIS}) {
        storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"");
        PreferenceDomain settings("com.halvex.Gantrix4");
        settings.setValue("KeystrokesLayout", keyboard);
        ASSERT_TRUE(settings.synchronize());
        ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
        press({XK_Home});
        AWAIT(outputOfDeviceBlock());
        const QPoint target = *outputOfDeviceBlock() + QPoint(0, 15);

        press({XK_Control_L, XK_k});
        const QPoint keyS = placeOfKey({74, 81});
        hold(XK_Control_L, true);
        mouse(keyS, Button1, true);
        int moves = 0;
        AWAIT((moveMouse(keyS - QPoint(5 + ++moves % 2, 0)), !shown(true).empty()));
        hold(XK_Control_L, false);
        const QRect edgeOfPage(placeOf("Page").left() - 2, target.y() + 100, 12, 1);
        const QImage before = picture(edgeOfPage);
        AWAIT((moveMouse(target + QPoint(++moves % 2, 0)), picture(edgeOfPage) != before));
        mouse(target, Button1, false);
        AWAIT(shown(true).empty());

        AWAIT((press({XK_Control_L, XK_s}), storedPages().front()->elements().size() == 2));
        const QVariantList keys{SingleKeyEvent::numberFromUsage(0xE0, 7, true, keyboard),
                                SingleKeyEvent::numberFromUsage(0x16, 7, true, keyboard)};
        EXPECT_TRUE(std::ranges::any_of(storedPages().front()->elements(), [&](const auto &block) {
            return areEqual(block->dictRepresentation()["True Keys"], keys);
        }));
        editor.reset();
    }
}

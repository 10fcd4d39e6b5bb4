#include "Editor/WholeEditor.h"

TEST_F(WholeEditor, AKeyOfARealPadIsWiredToItsBacklight)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor({}, editorWithTruePad));
    const auto ask = [&](const QByteArray &line) {
        editor->write(line + '\n');
        editor->waitForReadyRead(patience);
        return QString(editor->readLine().trimmed());
    };
    const auto savedBlocks = [&] {
        press({XK_Control_L, XK_s});
        auto blocks = storedPages().front()->elements();
        std::ranges::sort(blocks, {}, [](const auto &block) { return block->locationInWorkspace().y(); });
        return blocks;
    };
    press({XK_Home});
    const Shown mainWindow = shown().front();
    press({XK_Control_L, XK_1}); // Sources

    const auto dragToPage = [&](const QByteArray &title, int down) {
        QStringList place;
        AWAIT((place = ask(title).split(' ')).value(0).toInt());
        const QPoint row(place[0].toInt(), place[1].toInt());
        const QPoint target = mainWindow.frame.topLeft() + QPoint(400, down);
        const size_t count = storedPages().front()->elements().size();
        mouse(row, Button1, true);
        int moves = 0;
        AWAIT((moveMouse(row - QPoint(5 + ++moves % 2, 0)), !shown(true).empty()));
        ASSERT_NO_FATAL_FAILURE(
            dropOnPage(row, target, {mainWindow.frame.left() + 220, target.y() + 100, 12, 1}));
        AWAIT(shown(true).empty());
        focus(mainWindow);
        AWAIT(savedBlocks().size() == count + 1);
    };
    ASSERT_NO_FATAL_FAILURE(dragToPage("Button 7", 180));
    AWAIT(outputOfDeviceBlock());
    const QPointF origin = *outputOfDeviceBlock() - savedBlocks()[0]->output().locationInWorkspace();
    ASSERT_NO_FATAL_FAILURE(dragToPage("Blue Backlight 7", 340));

    const auto blocks = savedBlocks();
    mouse((origin + blocks[0]->output().locationInWorkspace()).toPoint(), Button1, true);
    mouse((origin + blocks[1]->input(0).locationInWorkspace()).toPoint(), Button1, false);
    AWAIT(savedBlocks()[1]->connections().conditionElements().front());
    EXPECT_EQ(ask("press 7"), "b5 08 01");
}

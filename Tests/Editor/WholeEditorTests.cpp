#include <fcntl.h>

#include "Editor/WholeEditor.h"

TEST_F(WholeEditorFocus, AUserBuildsAPageTriesItAndFindsItAgain)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const QPoint buttonOutput = *outputOfDeviceBlock();

    const auto addLogicBlock = [&](int below, int row) {
        click(buttonOutput + QPoint(0, below), Button3);
        choose({1, 3, row}); // Add Building Block, Logic
    };
    ASSERT_NO_FATAL_FAILURE(addLogicBlock(140, 8)); // Toggle
    ASSERT_NO_FATAL_FAILURE(addLogicBlock(300, 1)); // NOT
    press({XK_Control_L, XK_s});
    AWAIT(storedPages().front()->elements().size() == 3);

    auto blocks = storedPages().front()->elements();
    std::ranges::sort(blocks, {}, [](const auto &block) { return block->locationInWorkspace().y(); });
    QPointF origin = buttonOutput - blocks[0]->output().locationInWorkspace();
    const auto onScreen = [&](const SingleConnection &point) {
        return (origin + point.locationInWorkspace()).toPoint();
    };
    for (const size_t i : {0, 1}) {
        mouse(onScreen(blocks[i]->output()), Button1, true);
        mouse(onScreen(blocks[i + 1]->input(0)), Button1, false);
    }

    // Which of the two show OFF, as the button does while it is not pressed.
    const auto blocksShowingOff = [&] {
        const QImage screen = picture();
        const auto value = [&](size_t block) {
            return screen.copy(QRect(onScreen(blocks[block]->output()) - QPoint(10, 2), QSize(20, 5)));
        };
        return QString(looksAlike(value(1), value(0)) ? "Toggle" : "") +
               (looksAlike(value(2), value(0)) ? "NOT" : "");
    };
    press({XK_Control_L, XK_q}); // the wires are not saved yet
    AWAIT(hasKeyboard(latestOf(2)));
    press({XK_Escape});
    AWAIT(hasKeyboard(latestOf(1)));
    AWAIT(blocksShowingOff() == "Toggle");
    press({XK_1});
    AWAIT(blocksShowingOff() == "NOT");

    closeMainWindow();
    AWAIT(hasKeyboard(latestOf(2)));
    press({XK_Return});
    ASSERT_TRUE(editor->endsWell());

    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    origin = *outputOfDeviceBlock() - blocks[0]->output().locationInWorkspace();
    AWAIT(blocksShowingOff() == "Toggle");
    press({XK_1});
    AWAIT(blocksShowingOff() == "NOT");
    press({XK_Control_L, XK_q});
    EXPECT_TRUE(editor->endsWell());
}

TEST_F(WholeEditorFocus, ADelayIsDraggedFromThePaletteAndSetInTheInspectorAloneAndWithOthers)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block a Delay Duration=2 Location=\"{100, 240}\"\n"
                     "block b Delay Duration=3 Location=\"{100, 340}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const QPoint buttonOutput = *outputOfDeviceBlock(), target = buttonOutput + QPoint(0, 15);

    press({XK_Control_L, XK_7}); // Timers
    const QRect palette = placeOf("Building Blocks");
    const QPoint delay(palette.center().x(), palette.top() + 100);
    AWAIT(picture().pixelColor(delay + QPoint(70, 0)).hsvSaturation() > 50);
    mouse(delay, Button1, true);
    // The picture that hangs on the pointer is a window like a menu.
    int moves = 0;
    AWAIT((moveMouse(delay - QPoint(5 + ++moves % 2, 0)), !shown(true).empty()));
    const QImage before = picture();
    const QRect edgeOfPage(placeOf("Page").left() - 2, target.y() + 100, 12, 1);
    AWAIT((moveMouse(target + QPoint(++moves % 2, 0)), picture(edgeOfPage) != before.copy(edgeOfPage)));
    mouse(target, Button1, false);
    AWAIT(shown(true).empty());

    const auto savedBlocks = [&] {
        press({XK_Control_L, XK_s});
        auto blocks = storedPages().front()->elements();
        std::ranges::sort(blocks, {}, [](const auto &block) { return block->locationInWorkspace().y(); });
        return blocks;
    };
    const auto savedDurations = [&] {
        QStringList durations;
        for (const auto &block : savedBlocks())
            durations << block->dictRepresentation()["Duration"].toString();
        return durations.join(' ').trimmed();
    };
    AWAIT(savedBlocks().size() == 4);
    const auto blocks = savedBlocks();
    EXPECT_STREQ(blocks[1]->classOf().name, "DelayElement");
    EXPECT_TRUE(blocks[1]->connections().conditionElements().front());
    const QString afterDrop = savedDurations();

    press({XK_Control_L, XK_i});
    const auto typeDuration = [&](std::initializer_list<KeySym> keys) {
        click(placeOf("Duration").center());
        press({XK_Control_L, XK_a});
        for (const KeySym key : keys)
            press({key});
    };
    ASSERT_NO_FATAL_FAILURE(typeDuration({XK_0, XK_period, XK_2, XK_5}));
    AWAIT(savedDurations() == "0.25 2 3");
    press({XK_Control_L, XK_z});
    AWAIT(savedDurations() == afterDrop);
    press({XK_Control_L, XK_Shift_L, XK_z});
    AWAIT(savedDurations() == "0.25 2 3");

    // A frame drawn from the empty page across the three.
    const QRect field = placeOf("Duration").adjusted(10, 6, -40, -6); // where only "<Multiple>" reaches
    const QImage withOne = picture(field);
    mouse(buttonOutput + QPoint(-110, 350), Button1, true);
    moveMouse(target + QPoint(0, 5));
    mouse(target + QPoint(0, 5), Button1, false);
    AWAIT(!looksAlike(picture(field), withOne));
    ASSERT_NO_FATAL_FAILURE(typeDuration({XK_1, XK_period, XK_5}));
    AWAIT(savedDurations() == "1.5 1.5 1.5");
    press({XK_Control_L, XK_z});
    AWAIT(savedDurations() == "0.25 2 3");
}

/// The field went on to begin drags, for ever, and no click got through.
TEST_F(WholeEditorFocus, ATextCanBeDraggedOutOfItsField)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block text \"Keyboard String\" \"True Text\"=Hello Location=\"{100, 240}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const QPoint button = placeOfDeviceBlock();
    click(button + QPoint(0, 200));
    press({XK_Control_L, XK_i});
    const QPoint text = placeOf("ON Text").topLeft() + QPoint(15, 12);
    click(text);
    press({XK_Control_L, XK_a});
    QThread::msleep(500); // another click would be a double click
    drag(text, text - QPoint(0, 100));
    QThread::msleep(500);
    click(button);
    press({XK_Delete});
    AWAIT((press({XK_Control_L, XK_s}), storedPages().front()->elements().size() == 1));
}

TEST_F(WholeEditor, TheHelperStepsBackAndTakesOverAndNoKeyStaysHeld)
{
    // The programming holds a key while some program runs; after each change of hands that is another one.
    std::list<Program> watched;
    // Applications match by their names, so those of another run of this test must have others.
    const auto watchedPath = [&] {
        return formatted("%@/watched%lld-%lu", Folders::home(), QCoreApplication::applicationPid(),
                         watched.size());
    };
    const auto storeNextProgramming = [&] {
        storeProgramming(QString("page Keys\nblock runs Application Path=\"%1\" Layer=0\n"
                                 "block f7 SingleKey key=0x40\nwire runs>f7")
                             .arg(watchedPath()));
    };
    const auto expectNewProgrammingRuns = [&] {
        AWAIT(!isHeld(XK_F7));
        const QString path = watchedPath();
        ASSERT_TRUE(QFile::copy("/bin/sleep", path));
        watched.emplace_back(path, QStringList{"120"});
        AWAIT(isHeld(XK_F7));
        storeNextProgramming();
    };
    storeNextProgramming();
    Program helper(helperProgram, logToTest);
    for (const bool crashes : {false, true}) {
        AWAIT(GantrixHelperService::active() == true);
        ASSERT_NO_FATAL_FAILURE(expectNewProgrammingRuns());
        ASSERT_NO_FATAL_FAILURE(startEditor());
        EXPECT_EQ(GantrixHelperService::active(40), false);
        ASSERT_NO_FATAL_FAILURE(expectNewProgrammingRuns());
        if (crashes) {
            editor->kill();
        } else {
            closeMainWindow();
            ASSERT_TRUE(editor->endsWell());
        }
    }
    AWAIT(GantrixHelperService::active() == true);
    ASSERT_NO_FATAL_FAILURE(expectNewProgrammingRuns());
    ASSERT_NO_FATAL_FAILURE(startEditor());
    AWAIT(!isHeld(XK_F7));
}

TEST_F(WholeEditor, OpensWhereItWasClosedThoughItTouchesTheUpperEdge)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor());
    moveWindow(shown().front(), {30, 0});
    AWAIT(shown().front().frame.top() < 30);
    const QRect frame = shown().front().frame;
    for (int start = 2; start <= 3; ++start) {
        closeMainWindow();
        ASSERT_TRUE(editor->endsWell());
        ASSERT_NO_FATAL_FAILURE(startEditor());
        EXPECT_EQ(shown().front().frame, frame) << start;
    }
}

TEST_F(WholeEditor, OpensNothingForAnOptionThatIsNotThere)
{
    Program mistyped(editorProgram, {"--simulate"});
    EXPECT_TRUE(mistyped.waitForFinished(patience));
    EXPECT_EQ(mistyped.exitCode(), 2);
}

/// There the default button comes last, and Return presses whatever button has the keyboard.
TEST_F(WholeEditor, AlsoWithTheThemeOfXfceAndGnomeTabAndReturnLeadThroughADialog)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor({"-platformtheme", "gnome"}));
    for (const auto &keys : {std::vector<KeySym>{XK_Return}, {XK_Tab, XK_Tab, XK_Tab, XK_space}}) {
        press({XK_Control_L, XK_e});
        const Shown options = latestOf(2);
        AWAIT(hasKeyboard(options));
        for (const KeySym key : keys)
            press({key});
        Shown filePanel; // from one look: the options may close between two
        AWAIT((filePanel = latestOf(2)).id != options.id);
        AWAIT(hasKeyboard(filePanel));
        press({XK_Escape});
        AWAIT(hasKeyboard(latestOf(1)));
    }
}

namespace
{

/// Whoever opens a file with a lease waits, as for one on a network share that hangs.
struct HungFile : QFile {
    explicit HungFile(const QString &name) : QFile(Folders::home() + '/' + name)
    {
        std::signal(SIGIO, SIG_IGN); // which asks to give it back
        EXPECT_TRUE(open(ReadWrite) && ::fcntl(handle(), F_SETLEASE, F_WRLCK) == 0);
    }
};

} // namespace

TEST_F(WholeEditor, OpensAndShowsABlockWhileItsApplicationsFileHangs)
{
    const QString installed = ".local/share/applications";
    ASSERT_TRUE(QDir(Folders::home()).mkpath(installed));
    const HungFile file(installed + "/far.desktop");
    storeProgramming("page Keys\nblock far Application Location=\"{100, 40}\" "
                     "ProcessInfo={\"Mode\":0,\"Processes\":[{\"Path\":\"" +
                     file.fileName() + "\",\"Layer\":0}]}");
    ASSERT_NO_FATAL_FAILURE(startEditor());
    click(placeOfDeviceBlock());
    press({XK_Control_L, XK_i});
    click(placeOf("Add").center());
    AWAIT(shown(true).size() == 1);
    const size_t windows = shown().size();
    press({XK_Up}); // Choose other application…
    press({XK_Return});
    AWAIT(hasKeyboard(latestOf(windows + 1)));
    press({XK_Escape});
    AWAIT(shown().size() == windows);
    closeMainWindow();
    EXPECT_TRUE(editor->endsWell());
}

TEST_F(WholeEditor, EndsWhileItWaitsForAFileToImport)
{
    storeProgramming("page Keys");
    const HungFile file("Stuck.gantx");
    ASSERT_NO_FATAL_FAILURE(startEditor());
    EXPECT_TRUE(Program(editorProgram, {file.fileName()}).endsWell());
    AWAIT(shown().size() == 2);
    editor->terminate();
    EXPECT_TRUE(editor->waitForFinished(20'000));
}

TEST_F(WholeEditor, RunsOnceAndStartsAndStopsTheHelper)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor());
    EXPECT_TRUE(Program(editorProgram).endsWell());
    const auto endHelper = qScopeGuard([] {
        for (const auto &[processId, identifier] : OwnPrograms::others())
            ::kill(pid_t(processId), SIGKILL);
    });

    const auto greenLamps = [this] {
        const QImage screen = picture();
        const QRect frame = shown().front().frame;
        const auto isGreen = [&](int x) {
            const QRgb color = screen.pixel(x, frame.bottom() - 12);
            return qGreen(color) > qRed(color) + 100;
        };
        int lamps = 0;
        for (int x = frame.left() + 1; x < frame.center().x(); ++x)
            lamps += isGreen(x) && !isGreen(x - 1);
        return lamps;
    };

    press({XK_Alt_L, XK_t});
    ASSERT_NO_FATAL_FAILURE(choose({1}));
    AWAIT(GantrixHelperService::active() == false);
    AWAIT(greenLamps() == 2); // until the editor knows, the command would start another
    press({XK_Alt_L, XK_t});
    ASSERT_NO_FATAL_FAILURE(choose({1}));
    AWAIT(OwnPrograms::others().size() == 1);

    press({XK_Control_L, XK_n});
    press({XK_Control_L, XK_q});
    AWAIT(hasKeyboard(latestOf(2)));
    press({XK_Alt_L, XK_d}); // Don't Save
    EXPECT_TRUE(editor->endsWell());
    EXPECT_EQ(storedPages().size(), 1u);
}

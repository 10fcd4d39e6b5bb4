#include "Programming/Notes/ElementNote.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "Editor/WholeEditor.h"

/// With it on the page, Backspace would delete the block.
TEST_F(WholeEditorFocus, TheKeyboardIsBackInTheInspectorAfterWhateverTookIt)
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

    const Shown mainWindow = shown().front();
    const auto leaveByEscape = [&] {
        AWAIT(hasKeyboard(latestOf(3)));
        press({XK_Escape});
    };
    const QString file = Folders::home() + "/Empty.gantx";
    ASSERT_TRUE(writePropertyListFile(file, QVariantMap()));
    const std::pair<const char *, std::function<void()>> interruptions[] = {
        {"Font…",
         [&] {
             click(inspector.frame.bottomLeft() + QPoint(50, -110));
             AWAIT(hasKeyboard(latestOf(3)));
             const QPoint blocked = mainWindow.frame.bottomLeft() + QPoint(40, -60);
             mouse(blocked, Button1, true);
             QThread::msleep(200); // as long as a hand presses it
             mouse(blocked, Button1, false);
             QThread::msleep(500);
             AWAIT(hasKeyboard(latestOf(3)));
             press({XK_Return});
         }},
        {"a palette that was clicked and closed",
         [&] {
             press({XK_Control_L, XK_k});
             const Shown keys = latestOf(3);
             click(titleBar(keys.frame));
             AWAIT(hasKeyboard(keys));
             press({XK_Control_L, XK_w});
             AWAIT(shown().size() == 2);
             QThread::msleep(500);
         }},
        {"another program",
         [&] {
             focusOtherProgram();
             AWAIT(shown().size() == 1);
             askWindowManager("_NET_ACTIVE_WINDOW", mainWindow); // as Alt+Tab does
         }},
        {"Help",
         [&] {
             press({XK_Alt_L, XK_h});
             choose({0});
             leaveByEscape();
         }},
        {"a file to import",
         [&] {
             focusOtherProgram();
             EXPECT_TRUE(Program(editorProgram, {file}).endsWell());
             leaveByEscape();
         }},
        {"the menu bar",
         [&] {
             click(mainWindow.frame.topLeft() + QPoint(15, 10));
             AWAIT(shown(true).size() == 1);
             press({XK_Escape});
         }},
        {"a palette's description and its categories",
         [&] {
             press({XK_Control_L, XK_1});
             const Shown palette = latestOf(3);
             click(palette.frame.bottomLeft() + QPoint(50, -30));
             QThread::msleep(500);
             AWAIT(hasKeyboard(inspector));
             click(palette.frame.topLeft() + QPoint(80, 15));
             AWAIT(shown(true).size() == 1);
             press({XK_Return});
             AWAIT(shown(true).empty() && hasKeyboard(inspector));
             click(titleBar(palette.frame));
             AWAIT(hasKeyboard(palette));
             press({XK_Control_L, XK_w});
         }},
        {"the page's scroll bar",
         [&] {
             click({mainWindow.frame.right() - 10, mainWindow.frame.center().y()});
             QThread::msleep(500);
         }},
        {"a double click on the page's scroll bar",
         [&] {
             const QPoint scrollBar(mainWindow.frame.right() - 10, mainWindow.frame.center().y());
             click(scrollBar);
             QThread::msleep(100);
             click(scrollBar);
             QThread::msleep(500);
         }},
        {"another program, while the hand moves the mouse",
         [&] {
             const QPoint outside(1530, 1020);
             moveMouse(outside);
             focusOtherProgram();
             AWAIT(shown().size() == 1);
             askWindowManager("_NET_ACTIVE_WINDOW", mainWindow);
             glide(outside, mainWindow.frame.center());
         }},
        {"a file to import while the editor is busy",
         [&] {
             ::kill(pid_t(editor->processId()), SIGSTOP);
             focusOtherProgram();
             Program second(editorProgram, {file});
             QThread::msleep(1000);
             ::kill(pid_t(editor->processId()), SIGCONT);
             EXPECT_TRUE(second.endsWell());
             leaveByEscape();
         }},
        {"the question whether to save",
         [&] {
             press({XK_x});
             press({XK_Control_L, XK_q});
             leaveByEscape();
         }},
    };
    for (char letter = 'b'; const auto &[name, interrupt] : interruptions) {
        SCOPED_TRACE(name);
        ASSERT_NO_FATAL_FAILURE(interrupt());
        AWAIT(shown().size() == 2 && hasKeyboard(inspector));
        press({XK_Control_L, XK_a});
        press({XK_BackSpace});
        press({KeySym(letter)});
        AWAIT(savedNote() == QString(letter));
        ++letter;
    }
}

/// The menu bar would keep the focus in the main window.
TEST_F(WholeEditorFocus, AMenuThatWasClosedAgainTakesNothingFromThePage)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    click(*outputOfDeviceBlock() - QPoint(50, 12));
    press({XK_Control_L, XK_i});
    const Shown inspector = latestOf(2), mainWindow = shown().front();
    const auto openFileMenu = [&](bool byKeys = false) {
        byKeys ? press({XK_Alt_L, XK_f}) : click(mainWindow.frame.topLeft() + QPoint(15, 10));
        AWAIT(shown(true).size() == 1);
    };
    const auto rest = [] { QThread::msleep(500); }; // as users do, and the keyboard may still move
    const auto closeMenuInInspector = [&](bool byKeys = false) {
        focus(inspector);
        rest();
        openFileMenu(byKeys);
        press({XK_Escape});
        AWAIT(shown(true).empty() && hasKeyboard(inspector));
        rest();
    };
    for (const bool byKeys : {true, false}) {
        ASSERT_NO_FATAL_FAILURE(closeMenuInInspector(byKeys));
        click(titleBar(mainWindow.frame));
        AWAIT(hasKeyboard(mainWindow));
        rest(); // until the window manager no longer takes the next click for a drag
        AWAIT(isPointerFree());
        press({XK_Delete});
        AWAIT((press({XK_Control_L, XK_s}), storedPages().front()->elements().empty()));
        press({XK_Control_L, XK_z});
        AWAIT(outputOfDeviceBlock());
        click(*outputOfDeviceBlock() - QPoint(50, 12));
    }

    ASSERT_NO_FATAL_FAILURE(closeMenuInInspector());
    openFileMenu();
    choose({1}); // New Page
    AWAIT((press({XK_Control_L, XK_s}), storedPages().size() == 2));

    focus(inspector);
    rest();
    openFileMenu(true);
    choose({2}); // New Virtual Mouse, whose name waits to be typed
    AWAIT(hasKeyboard(mainWindow));
}

TEST_F(WholeEditorFocus, TheHandMovesResizesAndRollsUpWindowsAndNoneVanishesMeanwhile)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Control_L, XK_i});
    const Shown inspector = latestOf(2);
    AWAIT(hasKeyboard(inspector));
    const auto frame = [&] { return shown().back().frame; };
    AWAIT(staysInDrag(frame()));

    const QRect before = frame();
    const QPoint way(-100, -100);
    const auto nothingVanishes = [this] { EXPECT_EQ(shown().size(), 2U); };
    drag(titleBar(before), titleBar(before) + way, nothingVanishes);
    AWAIT(frame() == before.translated(way));
    const QPoint corner = frame().bottomRight() + QPoint(1, 1);
    drag(corner, corner + QPoint(50, 30), nothingVanishes);
    AWAIT(frame() == before.translated(way).adjusted(0, 0, 50, 30));

    const QRect mainWindow = shown().front().frame;
    drag(titleBar(mainWindow), titleBar(mainWindow) + QPoint(0, 30), nothingVanishes);
    AWAIT(shown().front().frame == mainWindow.translated(0, 30));

    const QRect last = frame();
    click(last.center());
    AWAIT(hasKeyboard(inspector));
    const QImage open = picture(last);
    click(titleBar(last), Button4);
    AWAIT(picture(last) != open);
    const auto getsNewPage = [&](size_t count) {
        press({XK_Control_L, XK_n});
        return waitFor([&] {
            press({XK_Control_L, XK_s});
            return storedPages().size() == count;
        });
    };
    click(shown().front().frame.bottomLeft() + QPoint(50, -100));
    AWAIT(hasKeyboard(shown().front()));
    ASSERT_TRUE(getsNewPage(2));

    press({XK_Control_L, XK_1}); // a palette, which hides and returns
    const auto isPaletteShown = [&, count = shown().size()] { return shown().size() > count; };
    AWAIT(isPaletteShown());
    focusOtherProgram();
    AWAIT(!isPaletteShown());
    askWindowManager("_NET_ACTIVE_WINDOW", shown().front());
    AWAIT(isPaletteShown());
    ASSERT_TRUE(getsNewPage(3));
    EXPECT_TRUE(getsNewPage(4)) << "the rolled-up inspector has the keyboard";
}

TEST_F(WholeEditorFocus, WhatIsRolledUpStaysSoUntilItIsCalled)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const Shown mainWindow = shown().front();
    for (const KeySym key : {XK_i, XK_1, XK_k}) {
        SCOPED_TRACE(key == XK_i ? "inspector" : key == XK_1 ? "palette" : "keystrokes palette");
        press({XK_Control_L, key});
        const QRect frame = latestOf(2).frame;
        AWAIT(staysInDrag(frame));
        focus(mainWindow);
        const QRect lowerPart = shown().back().frame.adjusted(5, frame.height() / 2, -5, -5);
        const QImage open = picture(lowerPart);
        const auto isOpen = [&] { return picture(lowerPart) == open; };
        click(titleBar(shown().back().frame), Button4);
        AWAIT(!isOpen());
        for (int i = 0; i < 2; ++i) {
            showWorkspace(1);
            AWAIT(shown().empty());
            QThread::msleep(500); // until nobody is in front
            showWorkspace(0);
            AWAIT(hasKeyboard(mainWindow));
        }
        focusOtherProgram();
        QThread::msleep(500);
        focus(mainWindow);
        QThread::msleep(500); // for what comes back late
        EXPECT_FALSE(isOpen());
        press({XK_Control_L, key});
        AWAIT(isOpen());
        AWAIT(hasKeyboard(key == XK_i ? shown().back() : mainWindow));
        for (int again = 0; again < 8; ++again) { // it would drift now and then
            focus(mainWindow);
            click(titleBar(frame) - QPoint(20, 0), Button4);
            AWAIT(!isOpen());
            press({XK_Control_L, key});
            AWAIT(isOpen());
        }
        focus(shown().back());
        click(titleBar(frame) - QPoint(20, 0), Button4);
        AWAIT(!isOpen() && hasKeyboard(mainWindow));
        if (qEnvironmentVariable("WINDOW_MANAGER") == "xfwm4") { // others let the main window keep it
            click(titleBar(frame) - QPoint(20, 0), Button5);
            AWAIT(isOpen() && hasKeyboard(shown().back()));
            click(titleBar(frame) - QPoint(20, 0), Button4);
            AWAIT(!isOpen() && hasKeyboard(mainWindow));
        }
        press({XK_Control_L, key});
        AWAIT(isOpen());
        focus(shown().back());
        press({XK_Control_L, XK_w});
        AWAIT(shown().size() == 1 && hasKeyboard(mainWindow));
    }
}

TEST_F(WholeEditorFocus, HelpThatIsRolledUpLeavesTheKeyboardAndOpensWhenItIsCalled)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const Shown mainWindow = shown().front();
    const auto callHelp = [&] {
        press({XK_Alt_L, XK_h});
        choose({0});
    };
    ASSERT_NO_FATAL_FAILURE(callHelp());
    const QRect frame = latestOf(2).frame, lowerPart = frame.adjusted(5, frame.height() / 2, -5, -5);
    AWAIT(hasKeyboard(shown().back()));
    QThread::msleep(500); // until all of it is drawn
    const QImage open = picture(lowerPart);
    click(titleBar(frame), Button4);
    AWAIT(picture(lowerPart) != open && hasKeyboard(mainWindow));
    ASSERT_NO_FATAL_FAILURE(callHelp());
    AWAIT(picture(lowerPart) == open && hasKeyboard(shown().back()));
}

/// Xfce kept the dead frame of such a window, and none of the editor's got the keyboard again.
TEST_F(WholeEditorFocus, WhatWasRolledUpOnAnotherWorkspaceHidesAndReturnsWhenItIsOpen)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const Shown mainWindow = shown().front();
    press({XK_Control_L, XK_i});
    AWAIT(staysInDrag(latestOf(2).frame));
    const QRect frame = shown().back().frame, lowerPart = frame.adjusted(5, frame.height() / 2, -5, -5);
    const QImage open = picture(lowerPart);
    click(titleBar(frame), Button4);
    AWAIT(picture(lowerPart) != open && hasKeyboard(mainWindow));
    showWorkspace(1);
    AWAIT(shown().empty());
    QThread::msleep(500); // until nobody is in front
    showWorkspace(0);
    AWAIT(hasKeyboard(mainWindow));
    click(titleBar(frame), Button5);
    AWAIT(picture(lowerPart) == open);
    for (int i = 0; i < 2; ++i) {
        focusOtherProgramLater();
        AWAIT(picture(lowerPart) != open);
        focus(mainWindow);
        AWAIT(picture(lowerPart) == open);
        EXPECT_EQ(shown().back().frame, frame);
    }
}

/// A program on a network share that hangs keeps the editor from hearing of any other.
TEST_F(WholeEditorFocus, NothingHidesWhileItIsUnknownWhoIsInFront)
{
    const QString folder = Folders::home() + "/.local/share/applications";
    const QByteArray program = Folders::home().toUtf8() + "/program";
    ASSERT_TRUE(QDir().mkpath(folder));
    ASSERT_EQ(::mkfifo(program.constData(), 0700), 0); // whoever opens it waits
    QFile entry(folder + "/program.desktop");
    ASSERT_TRUE(entry.open(QFile::WriteOnly));
    entry.write("[Desktop Entry]\nType=Application\nName=Program\nExec=" + program);
    entry.close();
    ASSERT_NO_FATAL_FAILURE(startEditor());
    press({XK_Control_L, XK_i});
    EXPECT_TRUE(staysInDrag(latestOf(2).frame));
    focusOtherProgram();
    ::close(::open(program.constData(), O_WRONLY));
    AWAIT(shown().size() == 1);
}

TEST_F(WholeEditorFocus, AWindowThatIsNoLongerMaximizedHasItsOldSizeAlsoAfterAnotherStart)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const auto frame = [this] { return shown().front().frame; };
    const QRect atFirst = frame();
    drag(titleBar(atFirst), titleBar(atFirst) + QPoint(30, 20));
    const QRect before = atFirst.translated(30, 20);
    AWAIT(frame() == before);
    QThread::msleep(1000); // a user rests, too
    const auto toggleUntil = [&](const std::function<bool()> &condition) {
        // A busy window manager may take the two clicks for single ones.
        for (int i = 0; i < 5 && !condition(); ++i) {
            click(titleBar(frame()));
            click(titleBar(frame()));
            for (const QDeadlineTimer end(5000); !condition() && !end.hasExpired();)
                QThread::msleep(20);
        }
        EXPECT_TRUE(condition());
    };
    toggleUntil([&] { return frame().width() > before.width(); });
    const QRect maximized = frame();
    for (int start = 0; start < 2; ++start) {
        QThread::msleep(500); // until the editor knows it, too
        press({XK_Control_L, XK_q});
        ASSERT_TRUE(editor->endsWell());
        ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
        AWAIT(frame() == maximized);
    }
    toggleUntil([&] { return frame() == before; });
}

TEST_F(WholeEditorFocus, AboutCanBeMovedAndClosesWhenAnotherWindowGetsTheKeyboard)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Control_L, XK_i});
    latestOf(2);
    AWAIT(staysInDrag(shown().back().frame));
    press({XK_Control_L, XK_w});
    AWAIT(shown().size() == 1);
    const Shown mainWindow = shown().front();
    const std::function<void()> others[] = {
        [&] { // rolls it up
            click(titleBar(shown().back().frame), Button4);
            AWAIT(hasKeyboard(mainWindow));
        },
        [&] { click(mainWindow.frame.bottomLeft() + QPoint(50, -100)); },
        [&] { focusOtherProgram(); },
        [&] { // rolled up, before the main window has the keyboard
            const QRect frame = shown().back().frame, corner(frame.center(), frame.bottomRight());
            const QImage open = picture(corner);
            click(titleBar(frame), Button4);
            AWAIT(picture(corner) != open);
            focusOtherProgram();
        },
    };
    for (const auto &chooseOther : others) {
        focus(mainWindow);
        press({XK_Alt_L, XK_h});
        AWAIT(shown(true).size() == 1);
        press({XK_Up}); // the last row
        press({XK_Return});
        const Shown about = latestOf(2);
        AWAIT(hasKeyboard(about));
        const QPoint from = titleBar(about.frame);
        drag(from, from + QPoint(100, 100));
        AWAIT(shown().back().frame == about.frame.translated(100, 100));
        chooseOther();
        AWAIT(shown().size() == 1);
    }
}

TEST_F(WholeEditorFocus, APaletteGivesTheKeyboardBackWhenACategoryWasChosen)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const Shown mainWindow = shown().front();
    press({XK_Control_L, XK_1});
    const Shown palette = latestOf(2);
    QThread::msleep(500); // until all of it is drawn
    for (const KeySym key : {XK_Return, XK_Escape}) {
        click(palette.frame.topLeft() + QPoint(80, 15));
        AWAIT(shown(true).size() == 1);
        press({key});
        AWAIT(shown(true).empty() && hasKeyboard(mainWindow));
    }
}

TEST_F(WholeEditorFocus, WhatIsTypedBeforeABusyEditorHasClosedAListReachesTheCaret)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Control_L, XK_i});
    const Shown inspector = latestOf(2);
    press({XK_Control_L, XK_1});
    const Shown palette = latestOf(3);
    const QPoint name = inspector.frame.topLeft() + QPoint(190, 97);
    AWAIT(picture().pixelColor(name) == Qt::white);
    QThread::msleep(500); // until all of the palette is drawn
    click(name);
    AWAIT(hasKeyboard(inspector));
    press({XK_Control_L, XK_a});
    const std::pair<QPoint, KeySym> lists[] = {
        {palette.frame.topLeft() + QPoint(80, 15), XK_Return},
        {inspector.frame.topLeft() + QPoint(120, 23), XK_Escape},
        {inspector.frame.topLeft() + QPoint(120, 23), XK_Return},
    };
    for (QString typed; const auto &[list, key] : lists) {
        click(list);
        AWAIT(shown(true).size() == 1);
        ::kill(pid_t(editor->processId()), SIGSTOP);
        press({key});
        press({XK_a});
        ::kill(pid_t(editor->processId()), SIGCONT);
        typed += 'a';
        AWAIT(shown(true).empty());
        AWAIT((press({XK_Control_L, XK_s}), storedPages().front()->title() == typed));
    }
}

TEST_F(WholeEditorFocus, AnotherPaletteLeavesTheKeyboardWhereItIs)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Control_L, XK_1});
    const Shown palette = latestOf(2);
    press({XK_Control_L, XK_i});
    const Shown inspector = latestOf(3);
    AWAIT(hasKeyboard(inspector));
    const auto showsOther = [&](KeySym key) {
        const QImage before = picture(palette.frame);
        press({XK_Control_L, key});
        return waitFor([&] { return picture(palette.frame) != before; });
    };
    EXPECT_TRUE(showsOther(XK_3));
    EXPECT_TRUE(hasKeyboard(inspector));
    moveWindow(inspector, palette.frame.topLeft());
    AWAIT(shown().back().frame.intersects(palette.frame));
    EXPECT_TRUE(showsOther(XK_4)) << "the inspector covers it";
    EXPECT_TRUE(hasKeyboard(inspector));
}

TEST_F(WholeEditorFocus, TheKeystrokesPaletteComesAboveTheInspectorAndLeavesItTheKeyboard)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Control_L, XK_i});
    const Shown inspector = latestOf(2);
    AWAIT(hasKeyboard(inspector));
    press({XK_Control_L, XK_k});
    latestOf(3);
    QThread::msleep(500); // until it has its place
    const QRect palette = shown().back().frame;
    moveWindow(inspector, palette.topLeft() - QPoint(0, 150));
    const auto frame = [this] { return shown()[1].frame; };
    AWAIT(frame().intersects(palette));
    click(frame().topLeft() + QPoint(100, 65)); // on nothing, which only raises it
    QThread::msleep(500);                       // until all of it is drawn
    const QImage covered = picture(palette);
    press({XK_Control_L, XK_k});
    AWAIT(picture(palette) != covered);
    QThread::msleep(500); // for a keyboard that moves late
    EXPECT_TRUE(hasKeyboard(inspector));
}

TEST_F(WholeEditorFocus, DeleteMeansTheBlockThatWasDraggedFromAPalette)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const Shown mainWindow = shown().front();
    press({XK_Control_L, XK_k});
    const QRect keys = latestOf(2).frame;
    const auto hasBlocks = [&](size_t count) {
        press({XK_Control_L, XK_s});
        return storedPages().front()->elements().size() == count;
    };
    const QPoint spaceBar = keys.topLeft() + QPoint(keys.width() * 32 / 100, keys.height() * 85 / 100);
    drag(spaceBar, mainWindow.frame.topLeft() + QPoint(400, 200));
    AWAIT(hasBlocks(1) && hasKeyboard(mainWindow));
    press({XK_Delete});
    AWAIT(hasBlocks(0));
}

/// The window under the pointer has the keyboard, without a click.
struct WholeEditorUnderThePointer : WholeEditorFocus {
    void SetUp() override
    {
        // Openbox with its own settings but for this one: without those for the mouse it acts otherwise.
        QFile openbox("/etc/xdg/openbox/rc.xml");
        ASSERT_TRUE(openbox.open(QFile::ReadOnly));
        const std::pair<QString, QByteArray> settings[] = {
            {"openbox/rc.xml", openbox.readAll().replace("<followMouse>no<", "<followMouse>yes<")},
            {"xfce4/xfconf/xfce-perchannel-xml/xfwm4.xml",
             "<channel name='xfwm4' version='1.0'><property name='general' type='empty'>"
             "<property name='click_to_focus' type='bool' value='false'/></property></channel>"},
        };
        for (const auto &[name, text] : settings) {
            QFile file(Folders::home() + "/.config/" + name);
            QDir().mkpath(QFileInfo(file).path());
            ASSERT_TRUE(file.open(QFile::WriteOnly));
            file.write(text);
        }
        WholeEditorFocus::SetUp();
    }
};

TEST_F(WholeEditorUnderThePointer, ARolledUpTitleBarTakesNoKeysAndCoversNoOtherProgram)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    const Shown mainWindow = shown().front();
    press({XK_Control_L, XK_i});
    const QRect inspector = latestOf(2).frame;
    AWAIT(staysInDrag(inspector));
    AWAIT(hasKeyboard(latestOf(2))); // a busy window manager may hold it until the inspector has hidden
    QThread::msleep(500);            // until all of it is drawn
    const QRect frame = shown().back().frame, lowerPart = frame.adjusted(5, frame.height() / 2, -5, -5);
    const QImage open = picture(lowerPart);
    click(titleBar(frame), Button4);
    AWAIT(picture(lowerPart) != open);
    const QPoint page = mainWindow.frame.topLeft() + QPoint(300, 300);
    for (int again = 0; again < 2; ++again) {
        glide(titleBar(frame), page);
        AWAIT(hasKeyboard(mainWindow));
        glide(page, titleBar(frame));
        QThread::msleep(1000);
        AWAIT(hasKeyboard(mainWindow));
    }
    glide(titleBar(frame), page);
    AWAIT(hasKeyboard(mainWindow));
    const QRect part(page, QSize(50, 50));
    const QImage uncovered = picture(part);
    const Shown program = focusOtherProgramLater({500, 600});
    moveWindow(program, {});
    AWAIT(picture(part) != uncovered && hasKeyboard(program));
    const QImage other = picture(part);
    glide(page, titleBar(frame));
    QThread::msleep(1000);
    AWAIT(hasKeyboard(mainWindow));
    EXPECT_EQ(picture(part), other);
    press({XK_Control_L, XK_i});
    AWAIT(picture(lowerPart) == open);
}

TEST_F(WholeEditorUnderThePointer, ThePageGetsTheKeyboardBackFromAnotherProgram)
{
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Control_L, XK_i});
    const Shown inspector = latestOf(2);
    click(inspector.frame.center());
    AWAIT(hasKeyboard(inspector));
    const Shown mainWindow = shown().front();
    const QPoint above(mainWindow.frame.center().x(), 30);
    moveMouse(above); // over the inspector it would soon give that the keyboard back
    focusOtherProgramLater({1500, 60});
    AWAIT(shown().size() == 1);
    glide(above, mainWindow.frame.center());
    AWAIT(shown().size() == 2);
    glide(mainWindow.frame.center(), mainWindow.frame.center() + QPoint(100, 100));
    EXPECT_TRUE(hasKeyboard(mainWindow));
}

TEST_F(WholeEditorFocus, AClickBackIntoTheEditorChoosesTheWindow)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const QPoint block = *outputOfDeviceBlock() - QPoint(50, 12);
    for (const size_t windows : {2, 3}) {
        press({XK_Alt_L, XK_i});
        choose({3}); // New Inspector Window
        // A busy window manager may leave the keyboard where it was.
        click(latestOf(windows).frame.topLeft() + QPoint(100, 65));
        AWAIT(hasKeyboard(latestOf(windows)));
    }
    focusOtherProgram();
    AWAIT(shown().size() == 1);
    click(block);
    AWAIT(shown().size() == 3);
    press({XK_Delete});
    AWAIT((press({XK_Control_L, XK_s}), storedPages().front()->elements().empty()));
    EXPECT_TRUE(hasKeyboard(shown().front()));
}

// The real programs on an X server, used with its mouse and keyboard and watched through its pictures.

#include "Basics/ProductFolder.h"
#include "Engine/GantrixHelper.h"
#include "Platform/Folders.h"
#include "Platform/OwnPrograms.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/ProgrammingDocument.h"
#include "Programming/Tree/RootGroup.h"
#include "Simulator/PadTerminal.h"
#include "Simulator/Scenario.h"
#include "Support/TestMachine.h"
#include "Support/XServer.h"

#include <QDeadlineTimer>
#include <QImage>
#include <QThread>

#include <gtest/gtest.h>

#include <csignal>
#include <list>

// Last, since its macros have common names.
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>

using namespace Platform;

namespace
{

constexpr int patience = 40'000; ///< milliseconds

bool waitFor(const std::function<bool()> &condition)
{
    for (const QDeadlineTimer end(patience); !end.hasExpired(); QThread::msleep(10)) {
        if (condition())
            return true;
    }
    return false;
}

#define AWAIT(condition) ASSERT_TRUE(waitFor([&] { return bool(condition); })) << #condition

const QStringList logToTest{"-UseStderr", "YES"};

struct Program : QProcess {
    explicit Program(const QString &path, const QStringList &arguments = {})
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", Folders::home());
        environment.insert("LC_ALL", "C.UTF-8");
        environment.insert("ASAN_OPTIONS", "detect_leaks=0"); // libdbus leaks where there is no bus
        environment.insert("QT_QPA_PLATFORM", "xcb");
        for (const char *ofTheUser : {"WAYLAND_DISPLAY", "XDG_CURRENT_DESKTOP", "XDG_SESSION_TYPE",
                                      "QT_QPA_PLATFORMTHEME", "QT_SCALE_FACTOR", "SESSION_MANAGER"})
            environment.remove(ofTheUser);
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedErrorChannel);
        start(path, arguments);
        waitForStarted();
    }
    ~Program() override
    {
        kill();
        waitForFinished();
    }

    bool endsWell() { return waitForFinished(patience) && exitStatus() == NormalExit && exitCode() == 0; }
};

/// Sits at the X server. There is no window manager, so the keyboard is given to windows by hand.
class WholeEditor : public testing::Test
{
protected:
    struct Shown {
        Window id;
        QRect frame;
    };

    void SetUp() override
    {
        ASSERT_TRUE(server_.isRunning());
        display_ = XOpenDisplay(nullptr);
        ASSERT_TRUE(display_);
        XSetErrorHandler([](Display *, XErrorEvent *) { return 0; }); // windows go while they are asked about
        makeApplicationSupportFolder();
    }
    void TearDown() override
    {
        if (HasFailure() && display_) {
            const QString path = QDir::temp().filePath(
                QString(testing::UnitTest::GetInstance()->current_test_info()->name()) + ".png");
            picture().save(path);
            std::printf("The screen is in %s\n", qPrintable(path));
            if (editor && editor->waitForFinished(0))
                std::printf("The editor has ended, with code or signal %d\n", editor->exitCode());
        }
        editor.reset();
        if (display_)
            XCloseDisplay(display_);
    }

    static void storeProgramming(const QString &lines)
    {
        Scenario scenario(testMachine());
        const HIDModel pad = PadTerminal::model();
        scenario.performAll(formatted("device pad %04X:%04X %@ \"%@\" %@\n", pad.vendorID, pad.productID,
                                      pad.manufacturer, pad.product, QString(pad.descriptor.toHex())) +
                            lines);
        ASSERT_TRUE(
            writePropertyListFile(applicationSupportFolder() + "/Programming.plist", scenario.programming()));
    }

    /// The pages as the document on the disk holds them.
    std::vector<std::shared_ptr<ElementPage>> storedPages()
    {
        stored_ = std::make_shared<RootGroup>();
        stored_->buildPages(ProgrammingDocument::read().dictionaries);
        std::vector<std::shared_ptr<ElementPage>> pages;
        for (const auto &child : stored_->children())
            pages.push_back(std::static_pointer_cast<ElementPage>(child));
        return pages;
    }

    /// Menus, or else the other windows, from the back to the front.
    std::vector<Shown> shown(bool menus = false) const
    {
        Window root = 0, parent = 0, *children = nullptr;
        unsigned count = 0;
        XQueryTree(display_, DefaultRootWindow(display_), &root, &parent, &children, &count);
        std::vector<Shown> windows;
        for (const Window id : std::span(children, count)) {
            XWindowAttributes it;
            if (XGetWindowAttributes(display_, id, &it) && it.map_state == IsViewable && it.width > 1 &&
                bool(it.override_redirect) == menus)
                windows.push_back({id, QRect(it.x, it.y, it.width, it.height)});
        }
        XFree(children);
        return windows;
    }

    void focus(const Shown &window) const
    {
        XSetInputFocus(display_, window.id, RevertToParent, CurrentTime);
        XSync(display_, False);
    }
    void focusFrontWindow() const { focus(shown().back()); }

    void startEditor(const QStringList &arguments = {})
    {
        editor.reset();
        AWAIT(shown().empty());
        const QStringList withoutToolWindows{"-EditorDelegate_PaletteWindowState", "none",
                                             "-EditorDelegate_InspectorWindowState", "none"};
        editor.emplace(GANTRIX_EDITOR, arguments + withoutToolWindows + logToTest);
        AWAIT(shown().size() == 1 && shown()[0].frame.width() > 800); // the splash is narrow
        focusFrontWindow();
    }

    /// The last key is pressed while the others are held.
    void press(std::initializer_list<KeySym> keys) const
    {
        for (const KeySym key : keys)
            XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, key), True, 0);
        for (auto key = std::rbegin(keys); key != std::rend(keys); ++key)
            XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, *key), False, 0);
        XSync(display_, False);
    }

    bool isHeld(KeySym key) const
    {
        char keys[32];
        XQueryKeymap(display_, keys);
        const KeyCode code = XKeysymToKeycode(display_, key);
        return keys[code / 8] & 1 << code % 8;
    }

    void moveMouse(const QPoint &place) const
    {
        XTestFakeMotionEvent(display_, -1, place.x(), place.y(), 0);
        XSync(display_, False);
    }

    void mouse(const QPoint &place, unsigned button, bool isDown) const
    {
        moveMouse(place);
        XTestFakeButtonEvent(display_, button, isDown, 0);
        XSync(display_, False);
    }

    void click(const QPoint &place, unsigned button = Button1) const
    {
        mouse(place, button, true);
        mouse(place, button, false);
    }

    /// Goes through the menu that is opening, and its submenus, so many rows down in each.
    void choose(std::initializer_list<int> rows) const
    {
        size_t depth = 0;
        for (const int row : rows) {
            ++depth;
            AWAIT(shown(true).size() == depth);
            for (int i = 0; i < row; ++i)
                press({XK_Down});
            press({XK_Return});
        }
        AWAIT(shown(true).empty());
    }

    /// As the button in the title bar does.
    void closeMainWindow() const
    {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = shown().front().id;
        event.xclient.message_type = XInternAtom(display_, "WM_PROTOCOLS", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] = long(XInternAtom(display_, "WM_DELETE_WINDOW", False));
        XSendEvent(display_, event.xclient.window, False, 0, &event);
        XSync(display_, False);
    }

    QImage picture() const
    {
        const int width = DisplayWidth(display_, 0), height = DisplayHeight(display_, 0);
        XImage *image = XGetImage(display_, DefaultRootWindow(display_), 0, 0, unsigned(width),
                                  unsigned(height), AllPlanes, ZPixmap);
        const QImage copy = QImage(reinterpret_cast<uchar *>(image->data), width, height,
                                   image->bytes_per_line, QImage::Format_RGB32)
                                .convertToFormat(QImage::Format_RGB888);
        XDestroyImage(image);
        return copy;
    }

    /// The middle of the lower edge of the one black block, which is where its output is.
    std::optional<QPoint> outputOfDeviceBlock() const
    {
        const QImage screen = picture();
        const QRect page = shown().front().frame.adjusted(230, 80, -30, -60);
        const auto isDark = [&](int x, int y) { return qGray(screen.pixel(x, y)) < 140; };
        for (int y = page.top(); y < page.bottom(); ++y) {
            for (int x = page.left(), length = 0; x < page.right(); ++x) {
                if (isDark(x, y) || std::exchange(length, -1) < 120) {
                    ++length;
                    continue;
                }
                int left = x - 1, bottom = y;
                while (left > 0 && isDark(left, y))
                    --left;
                while (bottom < page.bottom() && isDark(x - 6, bottom))
                    ++bottom;
                if (left == 0 || bottom == page.bottom()) // the window is not all painted yet
                    return {};
                return QPoint((left + x) / 2, bottom);
            }
        }
        return {};
    }

    std::optional<Program> editor;

private:
    XServer server_;
    Display *display_ = nullptr;
    std::shared_ptr<RootGroup> stored_;
};

bool looksAlike(const QImage &one, const QImage &other)
{
    for (int y = 0; y < one.height(); ++y) {
        for (int x = 0; x < one.width(); ++x) {
            if (std::abs(qGray(one.pixel(x, y)) - qGray(other.pixel(x, y))) > 24)
                return false;
        }
    }
    return true;
}

} // namespace

TEST_F(WholeEditor, AUserBuildsAPageTriesItAndFindsItAgain)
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
    AWAIT(shown().size() == 2);
    focusFrontWindow();
    press({XK_Escape});
    AWAIT(shown().size() == 1);
    focusFrontWindow();
    AWAIT(blocksShowingOff() == "Toggle");
    editor->write("1");
    editor->waitForBytesWritten();
    AWAIT(blocksShowingOff() == "NOT");

    closeMainWindow();
    AWAIT(shown().size() == 2);
    focusFrontWindow();
    press({XK_Return});
    ASSERT_TRUE(editor->endsWell());

    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    origin = *outputOfDeviceBlock() - blocks[0]->output().locationInWorkspace();
    AWAIT(blocksShowingOff() == "Toggle");
    editor->write("1");
    editor->waitForBytesWritten();
    AWAIT(blocksShowingOff() == "NOT");
    press({XK_Control_L, XK_q});
    EXPECT_TRUE(editor->endsWell());
}

TEST_F(WholeEditor, ADelayIsDraggedFromThePaletteAndSetInTheInspectorAloneAndWithOthers)
{
    storeProgramming("page Keys\nblock key Button control=pad:9/1 Location=\"{100, 40}\"\n"
                     "block a Delay Duration=2 Location=\"{100, 240}\"\n"
                     "block b Delay Duration=3 Location=\"{100, 340}\"");
    ASSERT_NO_FATAL_FAILURE(startEditor({"--simulated"}));
    press({XK_Home});
    AWAIT(outputOfDeviceBlock());
    const QPoint buttonOutput = *outputOfDeviceBlock(), target = buttonOutput + QPoint(0, 15);

    press({XK_Control_L, XK_7}); // Timers
    AWAIT(shown().size() == 2);
    const QRect palette = shown().back().frame;
    const QPoint delay(palette.center().x(), palette.top() + 140);
    AWAIT(picture().pixelColor(delay + QPoint(70, 0)).hsvSaturation() > 50);
    mouse(delay, Button1, true);
    // The picture that hangs on the pointer is a window like a menu.
    int moves = 0;
    AWAIT((moveMouse(delay - QPoint(5 + ++moves % 2, 0)), !shown(true).empty()));
    const QImage before = picture();
    const QRect edgeOfPage(shown().front().frame.left() + 220, target.y() + 100, 12, 1);
    AWAIT(
        (moveMouse(target + QPoint(++moves % 2, 0)), picture().copy(edgeOfPage) != before.copy(edgeOfPage)));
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
    AWAIT(shown().size() == 3);
    const Shown inspector = shown().back();
    const QPoint field = inspector.frame.topLeft() + QPoint(110, 92);
    const auto typeDuration = [&](std::initializer_list<KeySym> keys) {
        AWAIT(picture().pixelColor(field) == Qt::white);
        focus(inspector);
        click(field);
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
    const QImage withOne = picture().copy(inspector.frame);
    focus(shown().front());
    mouse(buttonOutput + QPoint(-110, 350), Button1, true);
    moveMouse(target + QPoint(0, 5));
    mouse(target + QPoint(0, 5), Button1, false);
    const QRect text(field - inspector.frame.topLeft() - QPoint(0, 8),
                     QSize(40, 16)); // where "<Multiple>" begins
    AWAIT(!looksAlike(picture().copy(inspector.frame).copy(text), withOne.copy(text)));
    ASSERT_NO_FATAL_FAILURE(typeDuration({XK_1, XK_period, XK_5}));
    AWAIT(savedDurations() == "1.5 1.5 1.5");
    press({XK_Control_L, XK_z});
    AWAIT(savedDurations() == "0.25 2 3");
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
    Program helper(GANTRIX_HELPER, logToTest);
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

TEST_F(WholeEditor, RunsOnceAndStartsAndStopsTheHelper)
{
    storeProgramming("page Keys");
    ASSERT_NO_FATAL_FAILURE(startEditor());
    EXPECT_TRUE(Program(GANTRIX_EDITOR).endsWell());
    const auto endHelper = qScopeGuard([] {
        for (const auto &[processId, identifier] : OwnPrograms::others())
            ::kill(pid_t(processId), SIGKILL);
    });

    press({XK_Alt_L, XK_t});
    ASSERT_NO_FATAL_FAILURE(choose({1}));
    AWAIT(GantrixHelperService::active() == false);
    press({XK_Alt_L, XK_t});
    ASSERT_NO_FATAL_FAILURE(choose({1}));
    AWAIT(OwnPrograms::others().size() == 1);

    press({XK_Control_L, XK_n});
    press({XK_Control_L, XK_q});
    AWAIT(shown().size() == 2);
    focusFrontWindow();
    press({XK_Alt_L, XK_d}); // Don't Save
    EXPECT_TRUE(editor->endsWell());
    EXPECT_EQ(storedPages().size(), 1u);
}

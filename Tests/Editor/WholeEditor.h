#pragma once

// The real programs on an X server, used with its mouse and keyboard and watched through its pictures.
// Include this last: the macros of X11 have common names.

#include "Basics/ProductFolder.h"
#include "Editor/Pictures/KeySource.h"
#include "Engine/GantrixHelper.h"
#include "Platform/Folders.h"
#include "Platform/OwnPrograms.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/ProgrammingDocument.h"
#include "Programming/Tree/RootGroup.h"
#include "Simulator/Scenario.h"
#include "Simulator/SimulatedPad.h"
#include "Support/ProgramPaths.h"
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

inline constexpr int patience = 40'000; ///< milliseconds

inline bool waitFor(const std::function<bool()> &condition)
{
    for (const QDeadlineTimer end(patience); !end.hasExpired(); QThread::msleep(10)) {
        if (condition())
            return true;
    }
    return false;
}

#define AWAIT(condition) ASSERT_TRUE(waitFor([&] { return bool(condition); })) << #condition

inline const QStringList logToTest{"-UseStderr", "YES"};

struct Program : QProcess {
    explicit Program(const QString &path, const QStringList &arguments = {})
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("HOME", Folders::home());
        // libdbus leaks where there is no bus.
        environment.insert("ASAN_OPTIONS", "detect_leaks=0:verify_asan_link_order=0");
        if (path == editorProgram)
            environment.insert("LD_PRELOAD", widgetPlaces);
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

/// Ends with the X server, and its bus, where one finds its settings, with it.
struct WindowManager : Program {
    explicit WindowManager(const QString &name) : Program("dbus-run-session", {"--", name}) {}
    ~WindowManager() override { waitForFinished(); }
};

/// Sits at the X server, where a window manager decides who has the keyboard.
class WholeEditor : public testing::Test
{
protected:
    struct Shown {
        Window id;
        QRect frame;
    };

    void SetUp() override
    {
        ASSERT_TRUE(server_->isRunning());
        display_ = XOpenDisplay(nullptr);
        ASSERT_TRUE(display_);
        XSetErrorHandler([](Display *, XErrorEvent *) { return 0; }); // windows go while they are asked about
        makeApplicationSupportFolder();
        windowManager_.emplace(qEnvironmentVariable("WINDOW_MANAGER", "openbox"));
        AWAIT(!property(DefaultRootWindow(display_), "_NET_SUPPORTING_WM_CHECK").isEmpty());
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
        const HIDModel pad = SimulatedPad::model();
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

    /// Menus, or else the other windows without their title bars, the latest last. How they are stacked is
    /// known only when the window manager is done.
    std::vector<Shown> shown(bool menus = false) const
    {
        std::vector<Shown> windows;
        for (const Window outer : childrenOf(DefaultRootWindow(display_))) {
            std::vector<Window> candidates = childrenOf(outer);
            candidates.insert(candidates.begin(), outer);
            const auto id = std::ranges::find_if(
                candidates, [this](Window each) { return !property(each, "WM_CLASS").isEmpty(); });
            constexpr int leastWidth = 20; // window managers keep smaller ones for themselves
            XWindowAttributes it;
            if (id == candidates.end() || !XGetWindowAttributes(display_, *id, &it) ||
                it.map_state != IsViewable || it.width < leastWidth || bool(it.override_redirect) != menus)
                continue;
            QPoint corner;
            Window child = 0;
            XTranslateCoordinates(display_, *id, it.root, 0, 0, &corner.rx(), &corner.ry(), &child);
            windows.push_back({*id, QRect(corner, QSize(it.width, it.height))});
        }
        std::ranges::sort(windows, {}, &Shown::id);
        return windows;
    }

    /// The one that opened last, once there are so many. The windows may look different a moment later.
    Shown latestOf(size_t count) const
    {
        std::vector<Shown> windows;
        EXPECT_TRUE(waitFor([&] { return (windows = shown()).size() == count; })) << count << " windows";
        return windows.empty() ? Shown() : windows.back();
    }

    /// The one that a click would hit.
    Window windowAt(const QPoint &place) const
    {
        const Window root = DefaultRootWindow(display_);
        Window found = root;
        QPoint inIt;
        for (Window child = root; child; found = child ? child : found)
            XTranslateCoordinates(display_, root, found, place.x(), place.y(), &inIt.rx(), &inIt.ry(),
                                  &child);
        return found;
    }

    QString titleOf(const Shown &window) const
    {
        XTextProperty name{};
        XGetWMName(display_, window.id, &name);
        const QString title =
            QString::fromUtf8(reinterpret_cast<const char *>(name.value), qsizetype(name.nitems));
        XFree(name.value);
        return title;
    }

    bool hasKeyboard(const Shown &window) const
    {
        Window focus = 0;
        int revertsTo = 0;
        XGetInputFocus(display_, &focus, &revertsTo);
        return focus == window.id;
    }
    static constexpr long byUser = 2;
    void askWindowManager(const char *request, const Shown &window, long value = byUser) const
    {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = window.id;
        event.xclient.message_type = atom(request);
        event.xclient.format = 32;
        event.xclient.data.l[0] = value;
        XSendEvent(display_, DefaultRootWindow(display_), False,
                   SubstructureNotifyMask | SubstructureRedirectMask, &event);
        XSync(display_, False);
    }

    void showWorkspace(long number) const
    {
        askWindowManager("_NET_CURRENT_DESKTOP", {DefaultRootWindow(display_), {}}, number);
    }

    /// As a click in the desktop's list of windows does.
    void focus(const Shown &window) const
    {
        askWindowManager("_NET_ACTIVE_WINDOW", window);
        AWAIT(hasKeyboard(window));
    }
    Shown focusOtherProgram(const QSize &size = {9, 9}) const
    {
        const Window window = XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0,
                                                  unsigned(size.width()), unsigned(size.height()), 0, 0, 0);
        XMapWindow(display_, window);
        focus({window, {}});
        return {window, {}};
    }
    /// A user rests, too: just after a click or a move the keyboard may still be on its way.
    Shown focusOtherProgramLater(const QSize &size = {9, 9}) const
    {
        QThread::msleep(500);
        return focusOtherProgram(size);
    }

    void startEditor(const QStringList &arguments = {}, const char *program = editorProgram)
    {
        editor.reset();
        AWAIT(shown().empty());
        const QStringList withoutDocks{"-EditorDelegate_PaletteWindowState", "none",
                                       "-EditorDelegate_InspectorWindowState", "none"};
        editor.emplace(program, arguments + withoutDocks + logToTest);
        const auto hasStarted = [this] {
            const Shown window = latestOf(1);
            return window.frame.width() > 800 && hasKeyboard(window); // the splash is narrow
        };
        AWAIT(hasStarted());
    }

    /// As at a logout. Nothing can be seen or pressed any more.
    void endServer()
    {
        XCloseDisplay(std::exchange(display_, nullptr));
        server_.reset();
    }

    struct Widget {
        QRect place;
        bool hasFocus = false; ///< or something in it
    };
    /// The one that shows with that accessible name, such as a dock; empty where none does.
    Widget widget(const QByteArray &name)
    {
        editor->write(name + '\n');
        editor->waitForReadyRead(patience);
        const QList<QByteArray> words = editor->readLine().trimmed().split(' ');
        const auto number = [&](int index) { return words.value(index).toInt(); };
        return {QRect(number(0), number(1), number(2), number(3)), number(4) != 0};
    }
    QRect placeOf(const QByteArray &name)
    {
        QRect place;
        EXPECT_TRUE(waitFor([&] { return !(place = widget(name).place).isEmpty(); })) << name.data();
        return place;
    }

    /// In the keystrokes palette, by the place in its drawing.
    QPoint placeOfKey(const QPointF &inDrawing)
    {
        const QRectF keys = placeOf("Keys");
        const QSizeF basic = KeySource::basicSize;
        const double scale = std::min(keys.width() / basic.width(), keys.height() / basic.height());
        return (keys.center() + (inDrawing - QPointF(basic.width(), basic.height()) / 2) * scale).toPoint();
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

    void hold(KeySym key, bool isDown) const
    {
        XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, key), isDown, 0);
        XSync(display_, False);
    }

    /// All of the text field that has the keyboard in that window, by way of the clipboard.
    QString textIn(const Shown &window) const
    {
        // What blocks type would replace the text that is selected below.
        QImage before;
        waitFor([&] {
            QThread::msleep(200);
            const QImage now = picture(window.frame);
            return std::exchange(before, now) == now;
        });
        focus(window);
        press({XK_Control_L, XK_a});
        press({XK_Control_L, XK_c});
        const Window taker = XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, 1, 1, 0, 0, 0);
        const Atom clipboard = atom("CLIPBOARD");
        XConvertSelection(display_, clipboard, atom("UTF8_STRING"), clipboard, taker, CurrentTime);
        XEvent event;
        waitFor([&] { return XCheckTypedWindowEvent(display_, taker, SelectionNotify, &event); });
        const QString text = QString::fromUtf8(property(taker, "CLIPBOARD"));
        XDestroyWindow(display_, taker);
        return text;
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

    /// In small steps, as a hand does. Window managers hold the keyboard while it drags a window.
    void glide(
        const QPoint &from, const QPoint &to, const std::function<void()> &atEachStep = [] {}) const
    {
        constexpr int steps = 40;
        for (int step = 1; step <= steps; ++step) {
            moveMouse(from + (to - from) * step / steps);
            QThread::msleep(10);
            atEachStep();
        }
    }

    void drag(
        const QPoint &from, const QPoint &to, const std::function<void()> &atEachStep = [] {}) const
    {
        mouse(from, Button1, true);
        glide(from, to, atEachStep);
        mouse(to, Button1, false);
        AWAIT(isPointerFree());
    }

    /// Ends a drag onto the page once that frames itself, as it does when it will take the drop. `edge` lies
    /// on the frame. A drag that enters right after another it takes for an echo, so the pointer leaves now
    /// and then.
    void dropOnPage(const QPoint &from, const QPoint &target, const QRect &edge) const
    {
        const QImage before = picture(edge);
        int moves = 0;
        const auto isWelcome = [&] {
            const bool leaves = ++moves % 10 == 0;
            moveMouse(leaves ? from : target + QPoint(moves % 2, 0));
            return !leaves && picture(edge) != before;
        };
        AWAIT(isWelcome());
        mouse(target, Button1, false);
    }

    /// After a drag window managers hold it, and the keyboard, a moment longer than the button.
    bool isPointerFree() const
    {
        const int answer = XGrabPointer(display_, DefaultRootWindow(display_), False, 0, GrabModeAsync,
                                        GrabModeAsync, None, None, CurrentTime);
        XUngrabPointer(display_, CurrentTime);
        XSync(display_, False);
        return answer == GrabSuccess;
    }

    void mouse(const QPoint &place, unsigned button, bool isDown) const
    {
        moveMouse(place);
        XTestFakeButtonEvent(display_, button, isDown, 0);
        // Window managers hold a click back until they have seen it, but no keys.
        ASSERT_TRUE(waitFor([&] { return isButtonDown(button) == isDown; }));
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

    void moveWindow(const Shown &window, const QPoint &cornerOfFrame) const
    {
        XMoveWindow(display_, window.id, cornerOfFrame.x(), cornerOfFrame.y());
        XSync(display_, False);
    }

    /// As the button in the title bar does.
    void closeMainWindow() const { askWindowManager("_NET_CLOSE_WINDOW", shown().front()); }

    /// Of the whole screen, or only of a part: tests that wait take one after the other.
    QImage picture(QRect part = {}) const
    {
        const QRect screen(0, 0, DisplayWidth(display_, 0), DisplayHeight(display_, 0));
        part = part.isNull() ? screen : part & screen;
        if (part.isEmpty())
            return {};
        XImage *image = XGetImage(display_, DefaultRootWindow(display_), part.x(), part.y(),
                                  unsigned(part.width()), unsigned(part.height()), AllPlanes, ZPixmap);
        const QImage copy = QImage(reinterpret_cast<uchar *>(image->data), part.width(), part.height(),
                                   image->bytes_per_line, QImage::Format_RGB32)
                                .copy();
        XDestroyImage(image);
        return copy;
    }

    /// The middle of the lower edge of the one black block, which is where its output is.
    std::optional<QPoint> outputOfDeviceBlock() const
    {
        const QRect page = shown().front().frame.adjusted(230, 80, -30, -60);
        const QImage seen = picture(page);
        const auto isDark = [&](int x, int y) { return qGray(seen.pixel(x, y)) < 140; };
        for (int y = 0; y < seen.height(); ++y) {
            for (int x = 0, length = 0; x < seen.width(); ++x) {
                if (isDark(x, y) || std::exchange(length, -1) < 120) {
                    ++length;
                    continue;
                }
                int left = x - 1, bottom = y;
                while (left > 0 && isDark(left, y))
                    --left;
                while (bottom < seen.height() && isDark(x - 6, bottom))
                    ++bottom;
                if (left == 0 || bottom == seen.height()) // the window is not all painted yet
                    return {};
                return page.topLeft() + QPoint((left + x) / 2, bottom);
            }
        }
        return {};
    }

    /// Where a click selects it. The page shows its beginning then.
    QPoint placeOfDeviceBlock() const
    {
        press({XK_Home});
        std::optional<QPoint> output;
        EXPECT_TRUE(waitFor([&] { return (output = outputOfDeviceBlock()).has_value(); }));
        return output.value_or(QPoint()) - QPoint(50, 12);
    }

    /// Of the script block that stands 200 below that of a device, in the inspector.
    void clickIntoScript()
    {
        click(placeOfDeviceBlock() + QPoint(0, 200));
        press({XK_Control_L, XK_i});
        click(placeOf("Script Source").center());
        AWAIT(widget("Script Source").hasFocus);
    }

    std::optional<Program> editor;

private:
    Atom atom(const char *name) const { return XInternAtom(display_, name, False); }

    /// Its text; of any other kind only whether there is one.
    QByteArray property(Window window, const char *name) const
    {
        Atom type = 0;
        int format = 0;
        unsigned long length = 0, left = 0;
        unsigned char *data = nullptr;
        XGetWindowProperty(display_, window, atom(name), 0, 1 << 16, False, AnyPropertyType, &type, &format,
                           &length, &left, &data);
        const QByteArray text(reinterpret_cast<char *>(data), qsizetype(length));
        XFree(data);
        return text;
    }

    std::vector<Window> childrenOf(Window window) const
    {
        Window root = 0, parent = 0, *children = nullptr;
        unsigned count = 0;
        if (!XQueryTree(display_, window, &root, &parent, &children, &count))
            return {};
        const std::vector<Window> windows(children, children + count);
        XFree(children);
        return windows;
    }

    bool isButtonDown(unsigned button) const
    {
        Window root = 0, child = 0;
        int x = 0, y = 0;
        unsigned state = 0;
        XQueryPointer(display_, DefaultRootWindow(display_), &root, &child, &x, &y, &x, &y, &state);
        return state & Button1Mask << (button - Button1);
    }

    std::optional<WindowManager> windowManager_;
    /// With room for the page beside the docks.
    std::optional<XServer> server_{std::in_place, QStringList{"-screen", "0", "1536x1024x24"}};
    Display *display_ = nullptr;
    std::shared_ptr<RootGroup> stored_;
};

/// For tests that depend on who has the keyboard: ctest runs them under each window manager.
class WholeEditorFocus : public WholeEditor
{
protected:
    static QPoint titleBar(const QRect &window) { return window.topLeft() + QPoint(100, -10); }

    /// One that was pulled off. False soon after the editor's start, while it has yet to hear who is in
    /// front.
    bool staysInDrag(const QRect &dock) const
    {
        const size_t count = shown().size();
        const QPoint title = dock.topLeft() + QPoint(100, 12);
        bool stays = true;
        drag(title, title - QPoint(20, 0), [&] { stays &= shown().size() == count; });
        return waitFor([&] { return shown().size() == count; }) && stays;
    }
};

inline bool looksAlike(const QImage &one, const QImage &other)
{
    for (int y = 0; y < one.height(); ++y) {
        for (int x = 0; x < one.width(); ++x) {
            if (std::abs(qGray(one.pixel(x, y)) - qGray(other.pixel(x, y))) > 24)
                return false;
        }
    }
    return true;
}

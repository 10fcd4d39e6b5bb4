#include "Platform/Linux/LinuxDesktop.h"

#include "Support/XServer.h"

#include <QDeadlineTimer>

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

#include <sys/wait.h>
#include <unistd.h>

#include "Platform/Linux/X11Connection.h"

using namespace Platform;

namespace
{

struct LinuxDesktopTest : testing::Test {
    XServer server;
    std::unique_ptr<X11Connection> observer = X11Connection::open();

    void SetUp() override { ASSERT_TRUE(observer); }

    bool hasHeldKeys() const
    {
        char keys[32];
        ::XQueryKeymap(observer->display, keys);
        return std::any_of(std::begin(keys), std::end(keys), [](char bits) { return bits != 0; });
    }
    bool waitForHeldKeys(bool wanted) const
    {
        const QDeadlineTimer end(10000);
        while (hasHeldKeys() != wanted && !end.hasExpired())
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return hasHeldKeys() == wanted;
    }

    Window makeWindow(QRect frame, const QByteArray &title) const
    {
        Display *display = observer->display;
        const Window window = ::XCreateSimpleWindow(display, observer->root, frame.x(), frame.y(),
                                                    quint32(frame.width()), quint32(frame.height()), 0, 0, 0);
        ::XChangeProperty(display, window, ::XInternAtom(display, "_NET_WM_NAME", False),
                          ::XInternAtom(display, "UTF8_STRING", False), 8, PropModeReplace,
                          reinterpret_cast<const unsigned char *>(title.data()), int(title.size()));
        return window;
    }
    void setWindows(const char *property, std::vector<Window> windows) const
    {
        ::XChangeProperty(observer->display, observer->root,
                          ::XInternAtom(observer->display, property, False), XA_WINDOW, 32, PropModeReplace,
                          reinterpret_cast<unsigned char *>(windows.data()), int(windows.size()));
        ::XSync(observer->display, False);
    }
};

TEST_F(LinuxDesktopTest, ReadsThePointerWhereItPutIt)
{
    LinuxDesktop desktop;
    EXPECT_GT(desktop.firstScreen().width(), 100);
    desktop.postPointer(PointerEvent::Moved, {30, 40}, 0);
    EXPECT_EQ(desktop.pointerPosition(), QPointF(30, 40));
    desktop.postButton(1, true);
    EXPECT_EQ(desktop.pressedButtons(), 2U);
    desktop.postButton(1, false);
    EXPECT_EQ(desktop.pressedButtons(), 0U);
}

TEST_F(LinuxDesktopTest, FindsTheWindowsOfTheProgramInFront)
{
    LinuxDesktop desktop;
    EXPECT_EQ(desktop.focusedWindow(), std::nullopt);
    const Window first = makeWindow({10, 20, 300, 200}, "Übersicht");
    const Window second = makeWindow({50, 60, 70, 80}, "Second");
    setWindows("_NET_CLIENT_LIST", {first, second});
    setWindows("_NET_ACTIVE_WINDOW", {second});
    EXPECT_EQ(desktop.focusedWindow(), QRectF(50, 60, 70, 80));
    EXPECT_EQ(desktop.windowWithTitle("Übersicht"), QRectF(10, 20, 300, 200));
    EXPECT_EQ(desktop.windowWithTitle("second"), std::nullopt);
}

TEST_F(LinuxDesktopTest, AKilledProgramLeavesNoKeyHeld)
{
    const pid_t program = ::fork();
    if (program == 0) {
        LinuxDesktop desktop;
        desktop.postKey({.keyCode = 0x38, .isDown = true});
        while (true)
            ::pause();
    }
    EXPECT_TRUE(waitForHeldKeys(true));
    ::kill(program, SIGKILL);
    ::waitpid(program, nullptr, 0);
    EXPECT_TRUE(waitForHeldKeys(false));
}

} // namespace

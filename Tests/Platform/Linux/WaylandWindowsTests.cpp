#include "Platform/Linux/WaylandWindows.h"

#include "Platform/Linux/LinuxMachine.h"
#include "Support/BecomesTrue.h"
#include "Support/ListeningSocket.h"
#include "Support/WaylandDesktop.h"
#include "Support/XServer.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>

#include <gtest/gtest.h>

#include "Platform/Linux/X11Connection.h"

#include <X11/Xutil.h>

using namespace Platform;

namespace
{

/// Tells which windows it has, as sway and many others do.
class DesktopWithWindows : public WaylandServer
{
public:
    explicit DesktopWithWindows(const QString &folder, const std::vector<const char *> &names = {})
        : WaylandServer(folder), windows_(names.size())
    {
        std::ranges::transform(names, windows_.begin(), [](const char *name) { return Window{name}; });
        ::wl_global_create(display_, &WaylandWindows::managerInterface, 1, this, bind);
    }

    /// None with -1.
    void activate(int number, bool isMinimized = false)
    {
        for (Window &window : windows_) {
            window.states.clear();
            if (&window - windows_.data() == number)
                window.states = isMinimized ? std::vector<quint32>{2, 1} : std::vector<quint32>{2};
            tell(window);
        }
        ::wl_display_flush_clients(display_);
    }
    void close(int number)
    {
        constexpr quint32 closed = 6;
        ::wl_resource_post_event(windows_[size_t(number)].resource, closed);
        windows_.erase(windows_.begin() + number);
        ::wl_display_flush_clients(display_);
    }

private:
    struct Window {
        const char *name;
        std::vector<quint32> states = {};
        wl_resource *resource = nullptr;
    };

    static void bind(wl_client *client, void *self, quint32 version, quint32 id)
    {
        constexpr quint32 toplevel = 0, appId = 1;
        wl_resource *manager =
            ::wl_resource_create(client, &WaylandWindows::managerInterface, int(version), id);
        for (Window &window : static_cast<DesktopWithWindows *>(self)->windows_) {
            window.resource = ::wl_resource_create(client, &WaylandWindows::windowInterface, 1, 0);
            const auto destroy = [](const void *, void *resource, quint32, const wl_message *request,
                                    wl_argument *) {
                EXPECT_STREQ(request->name, "destroy");
                ::wl_resource_destroy(static_cast<wl_resource *>(resource));
                return 0;
            };
            ::wl_resource_set_dispatcher(window.resource, destroy, nullptr, nullptr, nullptr);
            ::wl_resource_post_event(manager, toplevel, window.resource);
            ::wl_resource_post_event(window.resource, appId, window.name);
            tell(window);
        }
    }

    static void tell(Window &window)
    {
        constexpr quint32 state = 4, done = 5;
        if (!window.resource)
            return;
        wl_array states{window.states.size() * sizeof(quint32), 0, window.states.data()};
        ::wl_resource_post_event(window.resource, state, &states);
        ::wl_resource_post_event(window.resource, done);
    }

    std::vector<Window> windows_;
};

/// A desktop with two programs: "plain" is a process that we know, of "sandboxed" only the windows are known.
class WaylandWindowsTest : public testing::Test
{
protected:
    WaylandWindowsTest()
    {
        qunsetenv("DISPLAY");
        qputenv("XDG_CURRENT_DESKTOP", "sway");
        qputenv("XDG_DATA_HOME", folder_.path().toUtf8());
        QDir(folder_.path()).mkdir("applications");
        addEntry("sandboxed", "sandbox run it");
        const QString plain = folder_.filePath("plain");
        addEntry("plain", plain);
        write(plain, "#!/bin/sh\necho\nread end");
        QFile::setPermissions(plain, QFile::ReadOwner | QFile::ExeOwner);
        plain_.start(plain, {});
        plain_.waitForReadyRead();
        QThread::msleep(20); // what starts in the same hundredth of a second as we is news
    }
    ~WaylandWindowsTest() override
    {
        plain_.closeWriteChannel();
        plain_.waitForFinished();
    }

    void start()
    {
        observations_.observe(RunningApplications::frontChanged,
                              [this](const auto &) { news_ += !machine_->applications().isCatchingUp(); });
        interest_ = machine_.emplace().applications().follow(RunningApplications::Programs::All);
        EXPECT_TRUE(becomesTrue([this] { return !machine_->applications().isCatchingUp(); }));
    }

    bool comesToFront(const char *name)
    {
        return becomesTrue([&] {
            const Application &front = machine_->applications().front();
            return front ? front->name == name : !*name;
        });
    }
    Application running(const char *name)
    {
        for (const Application &each : machine_->applications().all())
            if (each->name == name && each->activationPolicy == ActivationPolicy::Regular)
                return each;
        return nullptr;
    }
    FrontSource source() { return machine_->applications().frontSource(); }

    const QTemporaryDir folder_;
    int news_ = 0; ///< of what is in front
    std::optional<LinuxMachine> machine_;

private:
    static void write(const QString &path, const QString &text)
    {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text.toUtf8());
    }
    void addEntry(const QString &name, const QString &command) const
    {
        write(folder_.filePath("applications/" + name + ".desktop"),
              QString("[Desktop Entry]\nType=Application\nName=%1\nExec=%2\n").arg(name, command));
    }

    int argumentCount_ = 0;
    const QCoreApplication program_{argumentCount_, nullptr};
    QProcess plain_;
    std::shared_ptr<void> interest_;
    Observations observations_;
};

TEST_F(WaylandWindowsTest, TellWhichProgramIsInFront)
{
    std::optional<DesktopWithWindows> desktop(std::in_place, folder_.path(),
                                              std::vector{"plain", "sandboxed", "plain", "unknown"});
    desktop->activate(0);
    start();
    EXPECT_TRUE(comesToFront("plain"));
    EXPECT_EQ(news_, 0) << "it was there before us";
    EXPECT_EQ(source(), FrontSource::Desktop);
    const Application plain = running("plain");

    desktop->activate(1);
    EXPECT_TRUE(comesToFront("sandboxed"));
    desktop->activate(2, true);
    EXPECT_TRUE(comesToFront("")) << "it is minimized";
    desktop->activate(2);
    EXPECT_TRUE(comesToFront("plain"));
    desktop->activate(-1);
    EXPECT_TRUE(comesToFront("")) << "the screen is locked";
    EXPECT_TRUE(running("sandboxed"));
    desktop->close(1);
    EXPECT_TRUE(becomesTrue([&] { return !running("sandboxed"); })) << "nothing else is known of it";

    desktop.reset();
    EXPECT_TRUE(becomesTrue([&] { return source() == FrontSource::Nobody; }));
    desktop.emplace(folder_.path(), std::vector{"plain"});
    desktop->activate(0);
    EXPECT_TRUE(comesToFront("plain"));
    EXPECT_EQ(running("plain"), plain) << "it runs all the time";
}

/// Only there the process is known, and which of several windows of the same name it is.
TEST_F(WaylandWindowsTest, AreTakenFromTheXServerWhereTheyAreOnIt)
{
    const XServer server;
    const std::unique_ptr<X11Connection> manager = X11Connection::open();
    ASSERT_TRUE(manager);
    std::vector<Window> windows;
    for (std::string name : {"sandboxed", "plain"}) {
        std::string common = "common";
        XClassHint hint{name.data(), common.data()};
        windows.push_back(::XCreateSimpleWindow(manager->display, manager->root, 0, 0, 9, 9, 0, 0, 0));
        ::XSetClassHint(manager->display, windows.back(), &hint);
    }
    const auto tell = [&](const char *property, const Window *first, int count) {
        ::XChangeProperty(manager->display, manager->root, ::XInternAtom(manager->display, property, False),
                          XA_WINDOW, 32, PropModeReplace, reinterpret_cast<const unsigned char *>(first),
                          count);
    };
    tell("_NET_CLIENT_LIST", windows.data(), 2);
    tell("_NET_ACTIVE_WINDOW", &windows.back(), 1);
    ::XSync(manager->display, False);

    std::optional<WaylandServer> silent(std::in_place, folder_.path());
    start();
    EXPECT_TRUE(comesToFront("plain"));
    EXPECT_EQ(source(), FrontSource::Nobody);
    silent.reset();
    DesktopWithWindows desktop(folder_.path(), {"common", "sandboxed", "unknown"});
    desktop.activate(2);
    EXPECT_TRUE(comesToFront("")) << "the server doesn't know of the others";
    desktop.activate(0);
    EXPECT_TRUE(comesToFront("plain"));
    EXPECT_EQ(std::ranges::count(machine_->applications().all(), "sandboxed", &RunningApplication::name), 1);
}

TEST_F(WaylandWindowsTest, AreNotWaitedForWhenTheDesktopHangs)
{
    const ListeningSocket hanging(folder_.filePath("hanging"));
    qputenv("WAYLAND_DISPLAY", folder_.filePath("hanging").toUtf8());
    const WaylandWindows windows([] {}, [](const QStringList &) { return 0; });
    EXPECT_EQ(windows.source(), FrontSource::Nobody);
}

} // namespace

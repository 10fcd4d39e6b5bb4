#include "Platform/Linux/Bus.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Linux/LinuxProcesses.h"
#include "Support/BecomesTrue.h"
#include "Support/BusDaemon.h"
#include "Support/XServer.h"

#include <QCoreApplication>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <systemd/sd-bus.h>

#include <thread>

#include "Platform/Linux/X11Connection.h"

using namespace Platform;

namespace
{

/// GNOME's Shell with our extension, which tells of these windows.
class Shell
{
public:
    struct Window {
        qint64 process;
        const char *name; ///< null for one on the X server
        bool hasKeyboard = false;
    };

    explicit Shell(std::vector<Window> windows) : windows_(std::move(windows))
    {
        enable();
        ::sd_bus_request_name(bus_.get(), "org.gnome.Shell", 0);
        bus_.process();
    }
    ~Shell() { ::sd_bus_slot_unref(extension_); }

    void tell(std::vector<Window> windows)
    {
        windows_ = std::move(windows);
        tellOfChange();
    }
    void enable()
    {
        ::sd_bus_add_object_vtable(bus_.get(), &extension_, path, interface, methods, this);
        tellOfChange();
    }
    void disable()
    {
        extension_ = ::sd_bus_slot_unref(extension_);
        tellOfChange();
    }

private:
    static constexpr auto path = "/com/halvex/Gantrix/Windows";
    static constexpr auto interface = "com.halvex.Gantrix.Windows";

    void tellOfChange()
    {
        ::sd_bus_emit_signal(bus_.get(), path, interface, "Changed", "");
        bus_.process();
    }
    static int get(sd_bus_message *call, void *shell, sd_bus_error *)
    {
        sd_bus_message *answer = nullptr;
        ::sd_bus_message_new_method_return(call, &answer);
        ::sd_bus_message_open_container(answer, 'a', "(uasb)");
        for (const auto &[process, name, hasKeyboard] : static_cast<Shell *>(shell)->windows_) {
            if (name)
                ::sd_bus_message_append(answer, "(uasb)", quint32(process), 1, name, int(hasKeyboard));
            else
                ::sd_bus_message_append(answer, "(uasb)", quint32(process), 0, int(hasKeyboard));
        }
        ::sd_bus_message_close_container(answer);
        const int result = ::sd_bus_send(nullptr, answer, nullptr);
        ::sd_bus_message_unref(answer);
        return result;
    }
    static constexpr sd_bus_vtable methods[] = {
        SD_BUS_VTABLE_START(0), SD_BUS_METHOD("Get", "", "a(uasb)", get, SD_BUS_VTABLE_UNPRIVILEGED),
        SD_BUS_VTABLE_END};

    Bus bus_{::sd_bus_open_user};
    sd_bus_slot *extension_ = nullptr;
    std::vector<Window> windows_;
};

/// A desktop that knows the programs "one" and "other", of which each has a process.
class GnomeWindowsTest : public testing::Test
{
protected:
    void SetUp() override
    {
        qputenv("WAYLAND_DISPLAY", "wayland-0");
        qputenv("XDG_CURRENT_DESKTOP", "ubuntu:GNOME");
        qputenv("XDG_DATA_HOME", folder.path().toUtf8());
        QDir(folder.path()).mkdir("applications");
        for (const char *name : {"one", "other"}) {
            QFile entry(folder.filePath(QString("applications/%1.desktop").arg(name)));
            ASSERT_TRUE(entry.open(QFile::WriteOnly));
            entry.write(QByteArray("[Desktop Entry]\nType=Application\nName=") + name + "\nExec=" + name);
        }
        for (QProcess *each : {&one, &other})
            each->start("sleep", {"1000"});
        ASSERT_TRUE(one.waitForStarted() && other.waitForStarted());
        for (const qint64 start = nowInTicks(); nowInTicks() == start;) // else they may count as later ones
            std::this_thread::yield();
    }
    void TearDown() override
    {
        for (QProcess *each : {&one, &other}) {
            each->kill();
            each->waitForFinished();
        }
    }

    void follow()
    {
        machine.emplace();
        interest = applications().follow(RunningApplications::Programs::WithWindows);
    }
    RunningApplications &applications() { return machine->applications(); }
    bool comesToFront(const char *expected, FrontSource source = FrontSource::Desktop)
    {
        return becomesTrue([&] {
            const Application &front = applications().front();
            return (front ? front->name == expected : !*expected) && applications().frontSource() == source;
        });
    }

    const QTemporaryDir folder;
    const BusDaemon daemon{"DBUS_SESSION_BUS_ADDRESS"};
    int argumentCount = 0;
    const QCoreApplication program{argumentCount, nullptr};
    QProcess one, other;
    std::optional<LinuxMachine> machine;
    std::shared_ptr<void> interest;
};

TEST_F(GnomeWindowsTest, FollowWhatTheExtensionTells)
{
    qunsetenv("DISPLAY");
    const auto withKeyboard = [this](bool isOther) {
        return std::vector<Shell::Window>{{one.processId(), "one", !isOther},
                                          {other.processId(), "other", isOther}};
    };
    std::optional<Shell> shell(withKeyboard(true));
    follow();
    bool wasNews = true;
    Observations observations;
    observations.observe(RunningApplications::frontChanged,
                         [&](const Notification &) { wasNews = !applications().isCatchingUp(); });
    ASSERT_TRUE(comesToFront("other"));
    EXPECT_FALSE(wasNews) << "it was in front before we started";
    const Application before = applications().front();
    shell->tell(withKeyboard(false));
    EXPECT_TRUE(comesToFront("one"));
    EXPECT_TRUE(wasNews);

    shell->disable();
    EXPECT_TRUE(comesToFront("", FrontSource::MissingExtension)) << "the screen is locked";
    EXPECT_TRUE(std::ranges::count(applications().all(), before)) << "it goes on behind the lock";
    shell->enable();
    EXPECT_TRUE(comesToFront("one"));
    shell.reset();
    EXPECT_TRUE(comesToFront("", FrontSource::MissingExtension));
    shell.emplace(withKeyboard(true));
    EXPECT_TRUE(comesToFront("other"));
    EXPECT_EQ(applications().front(), before);
}

/// An X server on which this process has a window, the one in front there.
struct ServerWithWindow {
    const XServer server;
    const std::unique_ptr<X11Connection> manager = X11Connection::open();

    ServerWithWindow()
    {
        const ::Window window = ::XCreateSimpleWindow(manager->display, manager->root, 0, 0, 9, 9, 0, 0, 0);
        for (const char *property : {"_NET_CLIENT_LIST", "_NET_ACTIVE_WINDOW"})
            ::XChangeProperty(manager->display, manager->root,
                              ::XInternAtom(manager->display, property, False), XA_WINDOW, 32,
                              PropModeReplace, reinterpret_cast<const unsigned char *>(&window), 1);
        ::XSync(manager->display, False);
    }
};

/// Of these the extension tells only which has the keyboard.
TEST_F(GnomeWindowsTest, LeaveWindowsOnTheXServerToThatServer)
{
    std::optional<ServerWithWindow> server(std::in_place);
    follow();
    ASSERT_TRUE(comesToFront("PlatformTests", FrontSource::MissingExtension))
        << "as long as nobody else tells";
    Shell shell({{0, nullptr}, {one.processId(), "one", true}});
    EXPECT_TRUE(comesToFront("one"));
    shell.disable();
    EXPECT_TRUE(comesToFront("PlatformTests", FrontSource::MissingExtension));
    shell.enable();
    shell.tell({{0, nullptr, true}, {one.processId(), "one"}});
    EXPECT_TRUE(comesToFront("PlatformTests"));

    server.reset();
    EXPECT_TRUE(comesToFront(""));
    server.emplace();
    EXPECT_TRUE(comesToFront("PlatformTests")) << "the desktop has started it anew";
}

} // namespace

#include "Platform/Linux/KdeWindows.h"
#include "Support/BecomesTrue.h"
#include "Support/BusDaemon.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QRegularExpression>
#include <QThread>

#include <gtest/gtest.h>

#include <systemd/sd-bus.h>

using namespace Platform;

namespace
{

/// KDE's window manager. It runs no scripts, but tells what ours does: the application in front.
class WindowManager
{
public:
    explicit WindowManager(const char *inFront) : inFront_(inFront)
    {
        ::sd_bus_add_object_vtable(bus_.get(), nullptr, "/ScreenSaver", "org.freedesktop.ScreenSaver",
                                   lockMethods, this);
        ::sd_bus_request_name(bus_.get(), "org.kde.KWin", 0);
        bus_.process();
    }

    void takeScripts()
    {
        ::sd_bus_add_object_vtable(bus_.get(), nullptr, "/Scripting", "org.kde.kwin.Scripting", scriptMethods,
                                   this);
    }
    void tell(const char *inFront)
    {
        inFront_ = inFront;
        tell(bus_);
    }
    void tell(const Bus &sender)
    {
        const auto answerHandler = [](sd_bus_message *, void *self, sd_bus_error *) {
            static_cast<WindowManager *>(self)->isHeard_ = true;
            return 0;
        };
        isHeard_ = false;
        ::sd_bus_call_method_async(sender.get(), nullptr, listener_.constData(), "/", nullptr, "Take",
                                   answerHandler, this, "av", 1, "av", 3, "i", 7, "av", 1, "s", inFront_, "b",
                                   1);
    }
    bool isHeard() const { return isHeard_; }
    void tellNonsense() const
    {
        ::sd_bus_call_method_async(bus_.get(), nullptr, listener_.constData(), "/", nullptr, "Take", nullptr,
                                   nullptr, "av", 1, "s", inFront_);
    }
    /// As systems do with what lies about for days.
    void removeScript() const { QFileInfo(script_).dir().removeRecursively(); }
    void lock(bool isLocked)
    {
        isLocked_ = isLocked;
        ::sd_bus_emit_signal(bus_.get(), "/ScreenSaver", "org.freedesktop.ScreenSaver", "ActiveChanged", "b",
                             int(isLocked));
    }

private:
    static int isScriptLoaded(sd_bus_message *call, void *, sd_bus_error *)
    {
        return ::sd_bus_reply_method_return(call, "b", 0);
    }
    static int loadScript(sd_bus_message *call, void *self, sd_bus_error *)
    {
        const char *path = nullptr;
        ::sd_bus_message_read(call, "s", &path);
        static_cast<WindowManager *>(self)->script_.setFileName(path);
        return ::sd_bus_reply_method_return(call, "i", 0);
    }
    static int start(sd_bus_message *call, void *manager, sd_bus_error *)
    {
        auto *self = static_cast<WindowManager *>(manager);
        EXPECT_TRUE(self->script_.open(QFile::ReadOnly));
        const QRegularExpression address(R"re(listener = "(:[^"]+)")re");
        self->listener_ = address.match(self->script_.readAll()).captured(1).toUtf8();
        self->tell(self->bus_);
        return ::sd_bus_reply_method_return(call, "");
    }
    static int isLocked(sd_bus_message *call, void *self, sd_bus_error *)
    {
        return ::sd_bus_reply_method_return(call, "b", int(static_cast<WindowManager *>(self)->isLocked_));
    }
    static constexpr sd_bus_vtable scriptMethods[] = {
        SD_BUS_VTABLE_START(0),
        SD_BUS_METHOD("isScriptLoaded", "s", "b", isScriptLoaded, SD_BUS_VTABLE_UNPRIVILEGED),
        SD_BUS_METHOD("loadScript", "ss", "i", loadScript, SD_BUS_VTABLE_UNPRIVILEGED),
        SD_BUS_METHOD("start", "", "", start, SD_BUS_VTABLE_UNPRIVILEGED), SD_BUS_VTABLE_END};
    static constexpr sd_bus_vtable lockMethods[] = {
        SD_BUS_VTABLE_START(0), SD_BUS_METHOD("GetActive", "", "b", isLocked, SD_BUS_VTABLE_UNPRIVILEGED),
        SD_BUS_VTABLE_END};

    Bus bus_{::sd_bus_open_user};
    const char *inFront_;
    bool isLocked_ = false;
    bool isHeard_ = false;
    QFile script_;
    QByteArray listener_;
};

class KdeWindowsTest : public testing::Test
{
protected:
    KdeWindowsTest() { qunsetenv("DISPLAY"); }

    static bool isInFront(DesktopWindows &windows, const char *name)
    {
        return windows.active().names == (*name ? QStringList(name) : QStringList());
    }
    bool comesToFront(const char *name)
    {
        return becomesTrue([&] { return isInFront(*windows, name); });
    }

    int argumentCount = 0;
    const QCoreApplication program{argumentCount, nullptr};
    const BusDaemon daemon{"DBUS_SESSION_BUS_ADDRESS"};
    std::optional<KdeWindows> windows;
};

} // namespace

TEST_F(KdeWindowsTest, AreKnownFromTheStartOn)
{
    WindowManager manager("one");
    manager.takeScripts();
    manager.lock(true);
    bool isKnown = false, isHidden = false;
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        KdeWindows inThread([] {});
        isKnown = inThread.source() == FrontSource::Desktop && inThread.all().size() == 1;
        isHidden = isInFront(inThread, "");
    }));
    thread->start();
    EXPECT_TRUE(becomesTrue([&] { return thread->isFinished(); }));
    EXPECT_TRUE(isKnown);
    EXPECT_TRUE(isHidden) << "behind the lock";
}

TEST_F(KdeWindowsTest, AreToldByTheWindowManagerAlone)
{
    WindowManager manager("one");
    manager.takeScripts();
    windows.emplace([] {});
    EXPECT_TRUE(comesToFront("one"));
    manager.tell("other");
    EXPECT_TRUE(comesToFront("other"));
    manager.tellNonsense();
    EXPECT_TRUE(comesToFront(""));

    const Bus stranger(::sd_bus_open_user);
    manager.tell(stranger);
    EXPECT_TRUE(becomesTrue([&] { return manager.isHeard(); }));
    EXPECT_TRUE(isInFront(*windows, ""));
}

/// Its lock screen is a window too, and the one that it says to have the keyboard.
TEST_F(KdeWindowsTest, AreNotInFrontBehindTheLock)
{
    WindowManager manager("one");
    manager.takeScripts();
    windows.emplace([] {});
    EXPECT_TRUE(comesToFront("one"));
    manager.lock(true);
    EXPECT_TRUE(comesToFront(""));
    EXPECT_EQ(windows->all().size(), 1);
    manager.lock(false);
    EXPECT_TRUE(comesToFront("one"));
}

TEST_F(KdeWindowsTest, FollowAWindowManagerThatStartsAnew)
{
    std::optional<WindowManager> manager("one");
    manager->takeScripts();
    windows.emplace([] {});
    EXPECT_TRUE(comesToFront("one"));
    manager->removeScript();
    manager.reset();
    EXPECT_TRUE(comesToFront(""));
    manager.emplace("other");
    const QDeadlineTimer later(300);
    EXPECT_TRUE(becomesTrue([&] { return later.hasExpired(); }));
    manager->takeScripts();
    EXPECT_TRUE(comesToFront("other"));
}

#include "Platform/Linux/LinuxMachine.h"

#include "Platform/EndSignals.h"
#include "Platform/Linux/LinuxApplications.h"
#include "Platform/Linux/LinuxDesktop.h"
#include "Platform/Linux/LinuxDriver.h"
#include "Platform/Linux/LinuxHID.h"
#include "Platform/Linux/LinuxKeyboardLayouts.h"
#include "Platform/Linux/LinuxLauncher.h"
#include "Platform/Linux/LinuxScripts.h"
#include "Platform/Linux/LinuxSession.h"
#include "Platform/Linux/LinuxThreads.h"
#include "Platform/TimerQueue.h"

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <QTimer>

#include <chrono>
#include <mutex>
#include <optional>

namespace Platform
{

namespace
{

class LinuxClock : public Clock
{
public:
    Moment now() const override
    {
        const std::chrono::duration<double> since1970 = std::chrono::system_clock::now().time_since_epoch();
        return since1970.count() - secondsFrom1970To2001;
    }

    qint64 uptime() const override
    {
        return std::chrono::nanoseconds(std::chrono::steady_clock::now().time_since_epoch()).count();
    }

    void sleep(double seconds) override { Signal().wait(seconds); }
};

class LinuxLoop : public QObject, public MainLoop
{
public:
    explicit LinuxLoop(Clock &clock) : MainLoop(clock), clock_(clock)
    {
        wakeUp_.setTimerType(Qt::PreciseTimer);
        wakeUp_.setSingleShot(true);
        connect(&wakeUp_, &QTimer::timeout, this, [this] {
            timers().fireDue();
            endTurn();
        });
        // Events of the system are delivered by the toolkit: what they did is over when it looks for more.
        const auto *dispatcher = QAbstractEventDispatcher::instance();
        connect(dispatcher, &QAbstractEventDispatcher::awake, this, [this] { endTurn(); });
        connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, this, [this] { endTurn(); });
        qApp->installEventFilter(this);
    }

    void callLater(std::function<void()> call) override
    {
        const auto turn = [this, call = std::move(call)] {
            call();
            endTurn();
        };
        QMetaObject::invokeMethod(this, turn, Qt::QueuedConnection);
    }

    int run() override
    {
        const EndSignals endSignals([this] { stop(0); });
        return QCoreApplication::exec();
    }

    /// As a queued call, so that it also stops a loop that has yet to start.
    void stop(int result) override
    {
        callLater([result] { QCoreApplication::exit(result); });
    }

protected:
    void wakeAt(qint64 uptime) override
    {
        if (uptime == TimerQueue::never)
            return wakeUp_.stop();
        const auto wait = std::chrono::microseconds(uptime - clock_.uptime() / 1000);
        const auto longest = std::chrono::milliseconds(std::chrono::hours(24));
        wakeUp_.start(std::clamp(std::chrono::ceil<std::chrono::milliseconds>(wait), {}, longest));
    }

    /// When the user was quicker than the program, the toolkit delivers several events at one go.
    bool eventFilter(QObject *receiver, QEvent *event) override
    {
        if (event->spontaneous() && receiver->isWindowType())
            endTurn();
        return false;
    }

private:
    Clock &clock_;
    QTimer wakeUp_;
};

} // namespace

struct LinuxMachine::Parts {
    LinuxClock clock;
    LinuxLoop loop{clock};
    LinuxHIDSystem hid{loop};
    std::optional<LinuxApplications> applications; ///< from the first question on
    std::once_flag desktopIsMade;
    std::optional<LinuxDesktop> desktop;
    std::optional<LinuxDriver> driver;
    std::optional<LinuxKeyboardLayouts> keyboardLayouts;
    std::optional<LinuxSession> session;
    LinuxScripts scripts{loop};
    LinuxThreads threads; ///< which use all the others
};

LinuxMachine::LinuxMachine() : parts_(std::make_unique<Parts>()) {}

LinuxMachine::~LinuxMachine() = default;

Clock &LinuxMachine::clock() { return parts_->clock; }

MainLoop &LinuxMachine::mainLoop() { return parts_->loop; }

HIDSystem &LinuxMachine::hid() { return parts_->hid; }

Driver &LinuxMachine::driver()
{
    desktop();
    return parts_->driver ? *parts_->driver : parts_->driver.emplace(*parts_->desktop, parts_->hid);
}

RunningApplications &LinuxMachine::applications()
{
    return parts_->applications ? *parts_->applications : parts_->applications.emplace();
}

Threads &LinuxMachine::threads() { return parts_->threads; }

Desktop &LinuxMachine::desktop()
{
    std::call_once(parts_->desktopIsMade, [this] { parts_->desktop.emplace(); });
    return *parts_->desktop;
}

KeyboardLayouts &LinuxMachine::keyboardLayouts()
{
    return parts_->keyboardLayouts ? *parts_->keyboardLayouts : parts_->keyboardLayouts.emplace();
}

Launcher &LinuxMachine::launcher()
{
    static LinuxLauncher &launcher = *new LinuxLauncher;
    return launcher;
}

Sounds &LinuxMachine::sounds()
{
    static LinuxSounds &sounds = *new LinuxSounds;
    return sounds;
}

ScriptComponent &LinuxMachine::scripts() { return parts_->scripts; }

Session &LinuxMachine::session() { return parts_->session ? *parts_->session : parts_->session.emplace(); }

} // namespace Platform

#include "Platform/Linux/LinuxSession.h"

#include <systemd/sd-bus.h>
#include <systemd/sd-login.h>

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace Platform
{

namespace
{

constexpr auto service = "org.freedesktop.login1";
constexpr auto path = "/org/freedesktop/login1";
constexpr auto interface = "org.freedesktop.login1.Manager";

/// Programs that the desktop starts as services are in no session; they belong to the one with the desktop.
bool isOurSessionActive()
{
    char *session = nullptr;
    if (::sd_pid_get_session(0, &session) < 0 && ::sd_uid_get_display(::getuid(), &session) < 0)
        return true;
    const int isActive = ::sd_session_is_active(session);
    std::free(session);
    return isActive != 0;
}

} // namespace

LinuxSession::LinuxSession() : bus_(::sd_bus_open_system)
{
    if (::sd_login_monitor_new("session", &monitor_) >= 0) {
        sessionsChanged_ =
            std::make_unique<QSocketNotifier>(::sd_login_monitor_get_fd(monitor_), QSocketNotifier::Read);
        QObject::connect(sessionsChanged_.get(), &QSocketNotifier::activated, [this] {
            ::sd_login_monitor_flush(monitor_);
            readActive();
        });
    }
    readActive();

    if (!bus_.get())
        return;
    const auto handler = [](sd_bus_message *message, void *session, sd_bus_error *) {
        static_cast<LinuxSession *>(session)->sleepIsNear(message);
        return 0;
    };
    ::sd_bus_match_signal_async(bus_.get(), nullptr, service, path, interface, "PrepareForSleep", handler,
                                nullptr, this);
    delaySleep();
}

LinuxSession::~LinuxSession()
{
    sessionsChanged_.reset();
    allowSleep();
    ::sd_login_monitor_unref(monitor_);
}

/// Somebody who has just logged out counts until the last program has ended.
bool LinuxSession::hasOtherUsers() const
{
    uid_t *users = nullptr;
    const int count = ::sd_get_uids(&users);
    const bool hasOthers =
        std::any_of(users, users + std::max(count, 0), [](uid_t user) { return user != ::getuid(); });
    std::free(users);
    return hasOthers;
}

void LinuxSession::readActive() { setActive(isOurSessionActive()); }

void LinuxSession::sleepIsNear(sd_bus_message *message)
{
    int isNear = 0;
    if (::sd_bus_message_read(message, "b", &isNear) < 0)
        return;
    setAsleep(isNear);
    if (isNear)
        allowSleep();
    else
        delaySleep();
}

/// Nobody waits for the answer: while the machine starts or wakes that can take long.
void LinuxSession::delaySleep()
{
    const auto answerHandler = [](sd_bus_message *answer, void *session, sd_bus_error *) {
        static_cast<LinuxSession *>(session)->keepDelay(answer);
        return 0;
    };
    if (sleepDelay_ < 0)
        ::sd_bus_call_method_async(bus_.get(), nullptr, service, path, interface, "Inhibit", answerHandler,
                                   this, "ssss", "sleep", "Gantrix", "Keys must be released first", "delay");
}

void LinuxSession::keepDelay(sd_bus_message *answer)
{
    int file = -1;
    if (sleepDelay_ < 0 && ::sd_bus_message_read(answer, "h", &file) >= 0)
        sleepDelay_ = ::fcntl(file, F_DUPFD_CLOEXEC, 3);
}

void LinuxSession::allowSleep()
{
    if (sleepDelay_ >= 0)
        ::close(std::exchange(sleepDelay_, -1));
}

} // namespace Platform

#include "Platform/Linux/LoginEnd.h"

#include <QSocketNotifier>

#include <systemd/sd-login.h>

#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <list>

#include "Platform/Linux/X11Connection.h"

namespace Platform
{

namespace
{

/// Programs that the desktop starts as services are in no session; they belong to the one with the desktop.
QByteArray ourSession()
{
    char *session = nullptr;
    if (::sd_pid_get_session(0, &session) < 0)
        ::sd_uid_get_display(::getuid(), &session);
    const QByteArray name = session;
    std::free(session);
    return name;
}

/// A session stays "closing" for as long as one of its programs runs.
bool isOver(const QByteArray &session)
{
    char *state = nullptr;
    const bool hasEnded =
        ::sd_session_get_state(session.constData(), &state) == -ENXIO || qstrcmp(state, "closing") == 0;
    std::free(state);
    return hasEnded;
}

} // namespace

struct LoginEnd::Parts {
    std::function<void()> ended;
    std::unique_ptr<sd_login_monitor, decltype(&::sd_login_monitor_unref)> monitor{nullptr,
                                                                                   &::sd_login_monitor_unref};
    std::unique_ptr<X11Connection> server = {};
    std::list<QSocketNotifier> notifiers = {};

    void watch(int file, const std::function<bool()> &hasEnded)
    {
        QObject::connect(&notifiers.emplace_back(file, QSocketNotifier::Read), &QSocketNotifier::activated,
                         [this, hasEnded] {
                             if (!hasEnded())
                                 return;
                             for (QSocketNotifier &each : notifiers)
                                 each.setEnabled(false);
                             ended();
                         });
    }
};

LoginEnd::LoginEnd(std::function<void()> ended) : parts_(new Parts{std::move(ended)})
{
    sd_login_monitor *monitor = nullptr;
    if (const QByteArray session = ourSession();
        !session.isEmpty() && ::sd_login_monitor_new("session", &monitor) >= 0) {
        parts_->monitor.reset(monitor);
        parts_->watch(::sd_login_monitor_get_fd(monitor), [monitor, session] {
            ::sd_login_monitor_flush(monitor);
            return isOver(session);
        });
    }

    // For machines without systemd, and desktops started from a console. A compositor's X server may come and
    // go.
    if (qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        parts_->server = X11Connection::open();
    if (X11Connection *server = parts_->server.get())
        parts_->watch(ConnectionNumber(server->display), [server] {
            for (XEvent event; !server->isLost && ::XPending(server->display) > 0;)
                ::XNextEvent(server->display, &event);
            return server->isLost;
        });
}

LoginEnd::~LoginEnd() = default;

} // namespace Platform

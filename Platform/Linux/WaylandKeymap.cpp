#include "Platform/Linux/WaylandKeymap.h"

#include "Platform/Linux/XkbLayout.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <wayland-client.h>
#include <wayland-version.h>

namespace Platform
{

namespace
{

/// Those of desktops with four layouts have some 0.1 MB.
constexpr quint32 largestKeymap = 4 << 20;

/// Not by the library, which would wait for a desktop that accepts nobody, and take a connection that is
/// meant for the windows.
int connectToDesktop()
{
    const QByteArray name = qgetenv("WAYLAND_DISPLAY");
    const QByteArray path = name.startsWith('/') ? name : qgetenv("XDG_RUNTIME_DIR") + '/' + name;
    sockaddr_un address{AF_UNIX, {}};
    if (size_t(path.size()) >= sizeof(address.sun_path))
        return -1;
    std::ranges::copy(path, address.sun_path);
    const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (::connect(socket, reinterpret_cast<const sockaddr *>(&address), sizeof(address)) == 0)
        return socket;
    ::close(socket);
    return -1;
}

/// Empty if the file isn't as long as was announced. A mapped one could shrink while we read.
QByteArray read(int file, quint32 size)
{
    QByteArray text(std::min(size, largestKeymap), 0);
    return ::pread(file, text.data(), size_t(text.size()), 0) == ssize_t(size) ? text : QByteArray();
}

} // namespace

WaylandKeymap::WaylandKeymap(std::function<void()> changed) : changed_(std::move(changed))
{
    connectIfLost();
}

WaylandKeymap::~WaylandKeymap() { disconnect(); }

void WaylandKeymap::connectIfLost()
{
    if (notifier_ && notifier_->isEnabled())
        return;
    disconnect();
    const int socket = connectToDesktop();
    display_ = socket < 0 ? nullptr : ::wl_display_connect_to_fd(socket);
    if (!display_)
        return;
#if WAYLAND_VERSION_MINOR >= 23
    ::wl_display_set_max_buffer_size(display_, 0x10000); // or else it reads for as long as something comes
#endif
    registry_ = ::wl_display_get_registry(display_);
    listenTo(registry_);
    ::wl_display_flush(display_);
    notifier_ = std::make_unique<QSocketNotifier>(socket, QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] { receive(); });
}

void WaylandKeymap::disconnect()
{
    notifier_.reset();
    if (keyboard_)
        ::wl_keyboard_destroy(std::exchange(keyboard_, nullptr));
    if (seat_)
        ::wl_seat_destroy(std::exchange(seat_, nullptr));
    if (registry_)
        ::wl_registry_destroy(std::exchange(registry_, nullptr));
    if (display_)
        ::wl_display_disconnect(std::exchange(display_, nullptr));
}

/// Reads a part of what has come, so that a desktop that never stops sending doesn't stop us.
void WaylandKeymap::receive()
{
    const QByteArray previous = text_;
    const bool isThere = ::wl_display_prepare_read(display_) == 0 &&
                         ::wl_display_read_events(display_) == 0 &&
                         ::wl_display_dispatch_pending(display_) >= 0 && ::wl_display_flush(display_) >= 0;
    if (!isThere) {
        notifier_->setEnabled(false);
        text_.clear();
    }
    if (text_ == previous)
        return;
    keymap_ = keymapOfText(text_);
    changed_();
}

/// With functions for each event, the library would end the program at one that we don't know.
void WaylandKeymap::listenTo(void *proxy)
{
    ::wl_proxy_add_dispatcher(static_cast<wl_proxy *>(proxy), handle, this, nullptr);
}

int WaylandKeymap::handle(const void *self, void *, quint32, const wl_message *event, wl_argument *values)
{
    auto &keymap = *static_cast<WaylandKeymap *>(const_cast<void *>(self));
    const QByteArrayView name(event->name);
    if (name == "global")
        keymap.handleGlobal(values[0].u, values[1].s);
    else if (name == "capabilities")
        keymap.handleCapabilities(values[0].u);
    else if (name == "keymap")
        keymap.handleKeymap(values[0].u, values[1].h, values[2].u);
    return 0;
}

void WaylandKeymap::handleGlobal(quint32 number, const char *interface)
{
    if (seat_ || QByteArrayView(interface) != wl_seat_interface.name)
        return;
    seat_ = static_cast<wl_seat *>(::wl_registry_bind(registry_, number, &wl_seat_interface, 1));
    listenTo(seat_);
}

/// A keyboard that goes takes our object with it.
void WaylandKeymap::handleCapabilities(quint32 capabilities)
{
    const bool hasKeyboard = capabilities & WL_SEAT_CAPABILITY_KEYBOARD;
    if (hasKeyboard && !keyboard_) {
        keyboard_ = ::wl_seat_get_keyboard(seat_);
        listenTo(keyboard_);
    } else if (!hasKeyboard && keyboard_) {
        ::wl_keyboard_destroy(std::exchange(keyboard_, nullptr));
    }
}

void WaylandKeymap::handleKeymap(quint32 format, int file, quint32 size)
{
    text_ = format == WL_KEYBOARD_KEYMAP_FORMAT_XKB_V1 ? read(file, size) : QByteArray();
    ::close(file);
}

} // namespace Platform

#pragma once

#include <QSocketNotifier>

#include <functional>
#include <memory>

struct wl_display;
struct wl_keyboard;
struct wl_message;
struct wl_proxy;
struct wl_registry;
struct wl_seat;
union wl_argument;
struct xkb_keymap;

namespace Platform
{

/// The map of keys that a Wayland desktop uses itself and gives to each program, with all layouts of the
/// user. It comes without a window, but doesn't say which of the layouts is on.
class WaylandKeymap
{
public:
    explicit WaylandKeymap(std::function<void()> changed);
    ~WaylandKeymap();
    WaylandKeymap(const WaylandKeymap &) = delete;
    WaylandKeymap &operator=(const WaylandKeymap &) = delete;

    /// Where nobody answered, or the desktop has gone. It may have started again.
    void connectIfLost();

    /// Null until it has come, which nobody waits for, and where there is none.
    xkb_keymap *get() const { return keymap_.get(); }

private:
    static int handle(const void *self, void *sender, quint32, const wl_message *event, wl_argument *values);
    void listenTo(void *proxy);
    void handleGlobal(quint32 number, const char *interface);
    void handleCapabilities(quint32 capabilities);
    void handleKeymap(quint32 format, int file, quint32 size);

    void disconnect();
    void receive();

    const std::function<void()> changed_;
    wl_display *display_ = nullptr;
    wl_registry *registry_ = nullptr;
    wl_seat *seat_ = nullptr;
    wl_keyboard *keyboard_ = nullptr;
    std::unique_ptr<QSocketNotifier> notifier_;
    QByteArray text_; ///< of the map, as it came last
    std::shared_ptr<xkb_keymap> keymap_;
};

} // namespace Platform

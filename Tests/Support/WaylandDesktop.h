#pragma once

#include "Platform/Linux/LinuxKeyCodes.h"
#include <QSocketNotifier>

#include <sys/mman.h>
#include <unistd.h>

#include <wayland-server.h>
#include <xkbcommon/xkbcommon.h>

/// A Wayland desktop without a screen, on the main loop of the test.
class WaylandServer
{
public:
    explicit WaylandServer(const QString &folder)
    {
        qputenv("XDG_RUNTIME_DIR", folder.toUtf8());
        qputenv("WAYLAND_DISPLAY", ::wl_display_add_socket_auto(display_));
        QObject::connect(&notifier_, &QSocketNotifier::activated, [this] {
            ::wl_event_loop_dispatch(::wl_display_get_event_loop(display_), 0);
            ::wl_display_flush_clients(display_);
        });
    }
    ~WaylandServer()
    {
        notifier_.setEnabled(false);
        ::wl_display_destroy_clients(display_);
        ::wl_display_destroy(display_);
    }
    WaylandServer(const WaylandServer &) = delete;

protected:
    wl_display *const display_ = ::wl_display_create();

private:
    QSocketNotifier notifier_{::wl_event_loop_get_fd(::wl_display_get_event_loop(display_)),
                              QSocketNotifier::Read};
};

/// It gives each program the map of its keyboard, with all layouts side by side.
class WaylandDesktop : public WaylandServer
{
public:
    WaylandDesktop(const QString &folder, const char *layouts, const char *variants = "",
                   const char *options = "")
        : WaylandServer(folder)
    {
        ::wl_global_create(display_, &wl_seat_interface, 1, this, bindSeat);
        setLayouts(layouts, variants, options);
    }
    ~WaylandDesktop()
    {
        ::wl_display_destroy_clients(display_);
        ::xkb_keymap_unref(keymap_);
        ::xkb_context_unref(context_);
    }

    void setLayouts(const char *layouts, const char *variants = "", const char *options = "")
    {
        const xkb_rule_names names{nullptr, nullptr, layouts, variants, options};
        ::xkb_keymap_unref(keymap_);
        keymap_ = ::xkb_keymap_new_from_names(context_, &names, XKB_KEYMAP_COMPILE_NO_FLAGS);
        for (wl_resource *keyboard : keyboards_)
            sendKeymap(keyboard);
        ::wl_display_flush_clients(display_);
    }

    void sendKeymap(int file, quint32 size)
    {
        for (wl_resource *keyboard : keyboards_)
            ::wl_keyboard_send_keymap(keyboard, WL_KEYBOARD_KEYMAP_FORMAT_XKB_V1, file, size);
        ::wl_display_flush_clients(display_);
    }

    /// What a program reads when this key of ours is pressed while others are held.
    QString textOf(quint16 keyCode, const std::vector<quint16> &held, quint32 place) const
    {
        const auto keyOf = [](quint16 code) {
            return Platform::linuxKeyCode(code) + Platform::scanCodeOffset;
        };
        xkb_state *state = ::xkb_state_new(keymap_);
        ::xkb_state_update_mask(state, 0, 0, 0, 0, 0, place);
        for (const quint16 each : held)
            ::xkb_state_update_key(state, keyOf(each), XKB_KEY_DOWN);
        const char32_t character = ::xkb_state_key_get_utf32(state, keyOf(keyCode));
        ::xkb_state_unref(state);
        return QString::fromUcs4(&character, 1);
    }

private:
    static void bindSeat(wl_client *client, void *self, quint32 version, quint32 id)
    {
        static const struct wl_seat_interface requests {
            nullptr, getKeyboard, nullptr, nullptr
        };
        wl_resource *seat = ::wl_resource_create(client, &wl_seat_interface, int(version), id);
        ::wl_resource_set_implementation(seat, &requests, self, nullptr);
        ::wl_seat_send_capabilities(seat, WL_SEAT_CAPABILITY_KEYBOARD);
    }

    static void getKeyboard(wl_client *client, wl_resource *seat, quint32 id)
    {
        auto &self = *static_cast<WaylandDesktop *>(::wl_resource_get_user_data(seat));
        wl_resource *keyboard = ::wl_resource_create(client, &wl_keyboard_interface, 1, id);
        ::wl_resource_set_implementation(keyboard, nullptr, &self, [](wl_resource *gone) {
            std::erase(static_cast<WaylandDesktop *>(::wl_resource_get_user_data(gone))->keyboards_, gone);
        });
        self.keyboards_.push_back(keyboard);
        self.sendKeymap(keyboard);
    }

    void sendKeymap(wl_resource *keyboard) const
    {
        char *text = ::xkb_keymap_get_as_string(keymap_, XKB_KEYMAP_FORMAT_TEXT_V1);
        const size_t size = std::strlen(text) + 1;
        const int file = ::memfd_create("keymap", MFD_CLOEXEC);
        EXPECT_EQ(::write(file, text, size), ssize_t(size));
        ::wl_keyboard_send_keymap(keyboard, WL_KEYBOARD_KEYMAP_FORMAT_XKB_V1, file, quint32(size));
        ::close(file);
        std::free(text);
    }

    xkb_context *const context_ = ::xkb_context_new(XKB_CONTEXT_NO_FLAGS);
    xkb_keymap *keymap_ = nullptr;
    std::vector<wl_resource *> keyboards_;
};

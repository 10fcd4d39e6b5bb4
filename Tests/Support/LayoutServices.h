#pragma once

#include "Platform/Linux/Bus.h"

#include <systemd/sd-bus.h>

/// Tells on the user's bus which layout is on, as GNOME and KDE do: 0 is English, 1 German without dead keys,
/// unless others are named. KDE's names are in the user's language, and GNOME's first source is an input
/// method, which has no layout.
class LayoutServices
{
public:
    explicit LayoutServices(int layout, const char *first = "us", const char *second = "de+nodeadkeys")
        : sources_{first, second}, layout_(layout)
    {
        ::sd_bus_add_object_vtable(bus_.get(), nullptr, gnomePath, gnomeInterface, gnomeMethods, this);
        ::sd_bus_add_object_vtable(bus_.get(), nullptr, kdePath, kdeInterface, kdeMethods, this);
        ::sd_bus_request_name(bus_.get(), "org.freedesktop.portal.Desktop", 0);
        ::sd_bus_request_name(bus_.get(), "org.kde.keyboard", 0);
        bus_.process();
    }

    void choose(int layout)
    {
        layout_ = layout;
        ::sd_bus_emit_signal(bus_.get(), gnomePath, gnomeInterface, "SettingChanged", "ssv", inputSources,
                             "mru-sources", "a(ss)", 1, "xkb", sources_[layout]);
        ::sd_bus_emit_signal(bus_.get(), kdePath, kdeInterface, "layoutChanged", "u", layout);
        bus_.process();
    }

private:
    static constexpr auto gnomePath = "/org/freedesktop/portal/desktop";
    static constexpr auto gnomeInterface = "org.freedesktop.portal.Settings";
    static constexpr auto inputSources = "org.gnome.desktop.input-sources";
    static constexpr auto kdePath = "/Layouts";
    static constexpr auto kdeInterface = "org.kde.KeyboardLayouts";

    static int readAll(sd_bus_message *call, void *services, sd_bus_error *)
    {
        const auto &sources = static_cast<LayoutServices *>(services)->sources_;
        const int layout = static_cast<LayoutServices *>(services)->layout_;
        return ::sd_bus_reply_method_return(
            call, "a{sa{sv}}", 1, inputSources, 3, "mru-sources", "a(ss)", 3, "ibus", "mozc-jp", "xkb",
            sources[layout], "xkb", sources[1 - layout], "sources", "a(ss)", 3, "ibus", "mozc-jp", "xkb",
            sources[0], "xkb", sources[1], "xkb-options", "as", 1, "eurosign:5");
    }
    static int getLayout(sd_bus_message *call, void *services, sd_bus_error *)
    {
        return ::sd_bus_reply_method_return(call, "u", static_cast<LayoutServices *>(services)->layout_);
    }
    static int getLayoutsList(sd_bus_message *call, void *services, sd_bus_error *)
    {
        const auto name = [&](int layout) {
            return QByteArray(static_cast<LayoutServices *>(services)->sources_[layout]).first(2);
        };
        return ::sd_bus_reply_method_return(call, "a(sss)", 2, name(0).constData(), "", "Englisch",
                                            name(1).constData(), "mine", "Deutsch (ohne Akzenttasten)");
    }

    static constexpr sd_bus_vtable gnomeMethods[] = {
        SD_BUS_VTABLE_START(0),
        SD_BUS_METHOD("ReadAll", "as", "a{sa{sv}}", readAll, SD_BUS_VTABLE_UNPRIVILEGED), SD_BUS_VTABLE_END};
    static constexpr sd_bus_vtable kdeMethods[] = {
        SD_BUS_VTABLE_START(0), SD_BUS_METHOD("getLayout", "", "u", getLayout, SD_BUS_VTABLE_UNPRIVILEGED),
        SD_BUS_METHOD("getLayoutsList", "", "a(sss)", getLayoutsList, SD_BUS_VTABLE_UNPRIVILEGED),
        SD_BUS_VTABLE_END};

    Platform::Bus bus_{::sd_bus_open_user};
    const std::array<const char *, 2> sources_;
    int layout_;
};

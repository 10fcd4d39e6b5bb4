#include "Platform/Linux/GnomeTypingAids.h"
#include "Platform/Linux/TypingAids.h"
#include "Support/BecomesTrue.h"
#include "Support/BusDaemon.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <systemd/sd-bus.h>

using namespace Platform;

TEST(GnomeTypingAidsTest, FollowsTheSettings)
{
    const BusDaemon daemon("DBUS_SESSION_BUS_ADDRESS");
    const QTemporaryDir folder;
    const auto write = [&](const char *name, const QByteArray &text) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(text) == text.size());
        file.setPermissions(QFile::ReadOwner | QFile::ExeOwner | QFile::WriteOwner);
    };
    const auto set = [&](bool isOn) {
        write("settings", QByteArray("org.gnome.desktop.a11y.keyboard slowkeys-delay 300\n"
                                     "org.gnome.desktop.a11y.keyboard slowkeys-enable ") +
                              (isOn ? "true" : "false") + "\norg.gnome.desktop.a11y.keyboard enable true\n");
    };
    write("gsettings", "#!/bin/sh\ncat " + folder.filePath("settings").toUtf8());
    qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));
    int argumentCount = 0;
    const QCoreApplication program(argumentCount, nullptr);
    const Bus settings(::sd_bus_open_user);

    set(true);
    TypingAids aids;
    const GnomeTypingAids gnome(aids);
    EXPECT_TRUE(becomesTrue([&] { return aids.areOn(); }));
    set(false);
    ::sd_bus_emit_signal(settings.get(), "/ca/desrt/dconf/Writer/user", "ca.desrt.dconf.Writer", "Notify",
                         "sass", "/org/gnome/desktop/a11y/keyboard/slowkeys-enable", 1, "", "tag");
    EXPECT_TRUE(becomesTrue([&] { return !aids.areOn(); }));
}

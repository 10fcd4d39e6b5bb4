#include "Platform/Linux/LinuxKeyboardLayouts.h"

#include "Platform/Linux/XkbLayout.h"
#include "Support/XServer.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <sys/stat.h>

#include "Platform/Linux/X11Connection.h"

using namespace Platform;

TEST(LinuxKeyboardLayouts, TellWhatProgramsMakeOfAKeyWithCapsLock)
{
    const XServer server;
    const auto connection = X11Connection::open(); // or else the server forgets the layout
    ASSERT_TRUE(connection);
    ASSERT_EQ(QProcess::execute("setxkbmap", {"cz"}), 0);
    const auto layout = LinuxKeyboardLayouts().current();
    const auto text = [&](quint8 modifiers, quint16 keyCode) {
        return layout->tables.at(layout->tableOfModifiers[modifiers])[keyCode].text;
    };
    constexpr quint8 lock = KeyboardLayoutData::CapsLock, shift = KeyboardLayoutData::Shift;
    constexpr quint16 a = 0x00, two = 0x13;
    EXPECT_EQ(text(0, two), "ě");
    EXPECT_EQ(text(lock, two), "Ě"); // which the map itself doesn't say
    EXPECT_EQ(text(lock | shift, two), "2");
    EXPECT_EQ(text(lock, a), "A");
    EXPECT_EQ(text(lock | shift, a), "a");
}

TEST(LinuxKeyboardLayouts, ChooseThirdCharactersWithAltGrAlsoWhereAnotherKeyDoesTheSame)
{
    constexpr quint16 capsLock = 0x39, rightAlt = 0x3D;
    const std::pair<const char *, quint16> cases[] = {
        {"", rightAlt}, {"lv3:caps_switch", rightAlt}, {"lv3:caps_switch,lv3:ralt_alt", capsLock}};
    for (const auto &[options, key] : cases)
        EXPECT_EQ(layoutWithNames({"de", "", options})->optionKey, key) << options;
}

TEST(LinuxKeyboardLayouts, TypeCapitalsWithTheRightShiftWhereTheLeftOneChangesTheLayout)
{
    constexpr quint16 leftShift = 0x38, rightShift = 0x3C;
    const XServer server;
    const auto connection = X11Connection::open();
    ASSERT_TRUE(connection);
    for (const auto &[option, key] :
         {std::pair("grp:rshift_toggle", leftShift), {"grp:lshift_toggle", rightShift}}) {
        SCOPED_TRACE(option);
        ASSERT_EQ(QProcess::execute("setxkbmap", {"us,ru", "-option", "", "-option", option}), 0);
        EXPECT_EQ(LinuxKeyboardLayouts().current()->shiftKey, key);
        EXPECT_EQ(layoutWithNames({"us", "", option})->shiftKey, key);
    }
}

TEST(LinuxKeyboardLayouts, OpenNoFileThatADesktopNames)
{
    const QTemporaryDir folder;
    const QByteArray pipe = folder.filePath("pipe").toUtf8(); // whoever opens it waits for a writer
    ASSERT_EQ(::mkfifo(pipe.constData(), 0600), 0);
    const QByteArray path = QByteArray("../").repeated(9) + pipe;
    EXPECT_EQ(layoutWithNames({path, "", ""}), nullptr);
    EXPECT_EQ(layoutWithNames({"de", "nodeadkeys)+" + path + "(basic", ""}), nullptr);
    EXPECT_NE(layoutWithNames({"de", "mac_nodeadkeys", ""}), nullptr);
}

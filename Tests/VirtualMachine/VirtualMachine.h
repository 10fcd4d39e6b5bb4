#pragma once

#include <QProcess>

/// A PC with Debian's kernel and a USB keyboard, mouse and tablet, which runs programs of the release build.
class VirtualMachine
{
public:
    /// A machine is slow by our clock. A clock that goes with its instructions makes it fast by its own, so
    /// that what is sent at once also arrives at once.
    enum Clock { OfHost, OfInstructions };

    /// Boots and runs the shell command. The programs are paths, also in the release build's folder; the
    /// command finds them by their names.
    VirtualMachine(const QStringList &programs, const QString &command, Clock clock = OfHost);
    ~VirtualMachine();

    /// Waits for a line that contains the text, from the last line found on, and answers it. The test fails
    /// when none comes.
    std::string waitForLine(const QString &text);

    /// Gives QEMU's monitor a command: "sendkey a", "mouse_move 5 -3", "device_del keyboard" and the like.
    void control(const QByteArray &command);
    /// For the first key after a program has told of the keyboard. It has yet to ask how the keys stand, and
    /// one that is down by then counts as held from the start.
    void controlAfterAWhile(const QByteArray &command);

private:
    QProcess process_;
    QByteArray output_;
};

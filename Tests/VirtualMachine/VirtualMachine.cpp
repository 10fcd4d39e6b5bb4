#include "VirtualMachine.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QTemporaryFile>
#include <QThread>

#include <gtest/gtest.h>

namespace
{

void run(const QString &script, const QStringList &arguments)
{
    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.start(SCRIPTS "/" + script, arguments);
    process.waitForFinished(-1);
    EXPECT_EQ(process.exitCode(), 0) << process.readAll().toStdString();
}

} // namespace

VirtualMachine::VirtualMachine(const QStringList &programs, const QString &command, Clock clock)
{
    const QString kernel = BUILDS "/kernel";
    QTemporaryFile image;
    EXPECT_TRUE(image.open());
    QStringList imageArguments{image.fileName(), kernel, command};
    for (const QString &program : programs)
        imageArguments.append(QDir(BUILDS "/release").filePath(program));
    run("make-image", imageArguments);

    // The monitor reads our commands; what the machine writes to its serial line comes as the errors of QEMU
    // do.
    process_.setStandardOutputFile(QProcess::nullDevice());
    process_.setReadChannel(QProcess::StandardError);
    const QStringList processors = clock == OfHost
                                       ? QStringList{"-smp", "2"}
                                       : QStringList{"-smp", "1", "-icount", "shift=0,align=off,sleep=off"};
    process_.start("qemu-system-x86_64",
                   processors + QStringList{"-nodefaults",
                                            "-no-user-config",
                                            "-no-reboot",
                                            "-display",
                                            "none",
                                            "-m",
                                            "512",
                                            "-monitor",
                                            "stdio",
                                            "-serial",
                                            "file:/dev/stderr",
                                            "-device",
                                            "qemu-xhci",
                                            "-device",
                                            "usb-kbd,id=keyboard",
                                            "-device",
                                            "usb-mouse,id=mouse",
                                            "-device",
                                            "usb-tablet,id=tablet",
                                            "-kernel",
                                            kernel + "/vmlinuz",
                                            "-initrd",
                                            image.fileName(),
                                            "-append",
                                            "console=ttyS0 quiet panic=-1 no_timer_check"});
    waitForLine("The virtual machine has started.");
}

VirtualMachine::~VirtualMachine()
{
    process_.kill();
    process_.waitForFinished();
}

std::string VirtualMachine::waitForLine(const QString &text)
{
    const QDeadlineTimer end(std::chrono::minutes(2)); // it takes seconds unless the computer is very busy
    while (!end.hasExpired()) {
        if (!process_.canReadLine() && !process_.waitForReadyRead(1000) &&
            process_.state() == QProcess::NotRunning)
            break;
        while (process_.canReadLine()) {
            const QByteArray line = process_.readLine();
            output_ += line;
            if (line.contains(text.toUtf8()))
                return line.trimmed().toStdString();
        }
    }
    ADD_FAILURE() << "The virtual machine did not write \"" << text.toStdString() << "\" but:\n"
                  << output_.toStdString();
    return {};
}

void VirtualMachine::controlAfterAWhile(const QByteArray &command)
{
    QThread::sleep(2);
    control(command);
}

void VirtualMachine::control(const QByteArray &command)
{
    process_.write(command + '\n');
    process_.waitForBytesWritten();
}

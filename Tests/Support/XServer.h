#pragma once

#include <QProcess>

/// An X server without a screen, for the time of a test. The programs that the test starts find it too.
class XServer
{
public:
    explicit XServer(const QStringList &options = {})
    {
        server_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        server_.start("Xvfb", QStringList{"-displayfd", "1", "-nolisten", "tcp"} + options);
        server_.waitForReadyRead();
        const QByteArray number = server_.readLine().trimmed();
        isRunning_ = !number.isEmpty();
        qputenv("DISPLAY", ":" + number);
    }

    ~XServer()
    {
        server_.terminate();
        server_.waitForFinished();
    }

    bool isRunning() const { return isRunning_; }

private:
    QProcess server_;
    bool isRunning_ = false;
};

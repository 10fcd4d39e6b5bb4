#pragma once

#include <QProcess>

/// A message bus for the time of a test, in place of the one that the variable names.
class BusDaemon
{
public:
    explicit BusDaemon(const char *variable)
    {
        daemon_.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        daemon_.waitForReadyRead();
        qputenv(variable, daemon_.readLine().trimmed());
    }

    ~BusDaemon()
    {
        daemon_.kill();
        daemon_.waitForFinished();
    }

private:
    QProcess daemon_;
};

#pragma once

#include "Platform/Timer.h"

#include <QString>

/// Sends the program's standard error to a log file of its own, and starts a new file once a day. Three older
/// ones are kept, compressed.
class LogManager
{
public:
    static LogManager &sharedManager();

    /// The name of the log, without a path. Does nothing when the user wants the lines on standard error, or
    /// when the folders can't be had. Answers whether the lines go to the file now.
    bool setLogFile(const QString &name);

    /// Where the logs of all programs are; ours are in its folder "Gantrix".
    static QString logFolder();

private:
    LogManager();
    bool openLogFile();

    QString logPath_;
    Platform::Timer resetTimer_;
};

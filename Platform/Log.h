#pragma once

#include "Platform/Clock.h"
#include "Platform/TextFormat.h"

#include <optional>
#include <source_location>

/// Log lines go to standard error: "time [file:line] message". The user's home folder is left out of them,
/// and no line may hold what a user typed, a script's text or a dictionary that could hold them.
namespace Platform
{

using Place = std::source_location;

void logLine(const QString &message, const Place &place = Place::current());

/// The lines of failed tests. The first text is the tested expression or value; a detail, such as a result
/// code, ends the line. They answer false, so that a failed test can be reported and answered in one
/// statement.
bool logFailed(const char *expression, const QString &detail = {}, const Place &place = Place::current());
bool logTrue(const char *expression, const QString &detail = {}, const Place &place = Place::current());
bool logNil(const char *name, const QString &detail = {}, const Place &place = Place::current());
bool logNotA(const char *name, const char *kind, const QString &detail = {},
             const Place &place = Place::current());
bool logNoResponse(const char *name, const char *operation, const QString &detail = {},
                   const Place &place = Place::current());
bool logNotConforming(const char *name, const char *protocol, const Place &place = Place::current());

/// Sends standard error, and with it the lines of all threads, to the end of a file, where the message is the
/// first line. When the file can't be opened all stays as it was, and this answers false.
bool sendLogTo(const QString &path, const QString &message, const Place &place = Place::current());

/// When a line was written; nothing when the text is no log line.
std::optional<Moment> momentOfLogLine(const QByteArray &line);

/// For tests: collects the messages of the lines that are written while it lives, instead of writing them.
class LogCapture
{
public:
    LogCapture();
    ~LogCapture();
    LogCapture(const LogCapture &) = delete;
    LogCapture &operator=(const LogCapture &) = delete;

    QStringList messages() const;

private:
    LogCapture *outer_;
    QStringList messages_;
    friend void writeLine(const QString &message, const QByteArray &line);
};

} // namespace Platform

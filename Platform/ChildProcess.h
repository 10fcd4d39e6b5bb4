#pragma once

#include <QByteArray>
#include <QStringList>

#include <functional>
#include <optional>

/// Other programs that this one runs. None is run through a shell.
namespace Platform
{

bool isExecutableFile(const QString &path);

/// The same command, but whoever starts it doesn't wait for the disk that the program lies on: a shell does.
QStringList withoutWaiting(const QStringList &command);

/// Starts the program and lets it go on by itself. Answers whether it started.
bool startDetached(const QString &path, const QStringList &arguments);
/// The same, without waiting, in the folder if that is there. The log then tells when the program could not
/// be started.
bool startWithoutWaiting(const QStringList &command, const QString &folder = {});
/// For a program that only looks for another one, to open an item with. The log also tells when it found
/// none.
bool startOpener(const QStringList &command);

struct ProcessResult {
    int exitCode;
    QByteArray output;
};
/// Runs the program to its end. Nothing when it could not start, crashed or took longer than it may.
std::optional<ProcessResult> runProcess(const QString &path, const QStringList &arguments,
                                        double secondsAtMost);

} // namespace Platform

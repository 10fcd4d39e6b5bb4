#pragma once

#include <QByteArray>
#include <QStringList>

#include <functional>
#include <optional>

/// Other programs that this one runs. None is run through a shell.
namespace Platform
{

bool isExecutableFile(const QString &path);

/// Starts the program and lets it go on by itself. Answers whether it started.
bool startDetached(const QString &path, const QStringList &arguments);

struct ProcessResult {
    int exitCode;
    QByteArray output;
};
/// Runs the program to its end. Nothing when it could not start, crashed or took longer than it may.
std::optional<ProcessResult> runProcess(const QString &path, const QStringList &arguments,
                                        double secondsAtMost);

} // namespace Platform

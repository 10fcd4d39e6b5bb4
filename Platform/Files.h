#pragma once

#include <QString>

#include <sys/types.h>

/// How all programs write files. Whoever runs one as root in a user's home must not lock the user out: what
/// root makes belongs to the owner of the folder around it.
namespace Platform
{

/// Of a new file: for the user alone, or as what the user makes otherwise.
enum class FileRights { Private, Usual };

/// Replaces the file in one step: readers find the old content or the new one, also after a crash. One that
/// is there keeps its rights and its owner. Answers why that failed, or nothing; the old file is untouched
/// then.
QString replaceFile(const QString &path, const QByteArray &data, FileRights rights = FileRights::Private);

/// As the system's `open` and `mkdir`.
int openOrMakeFile(const QString &path, int flags, mode_t rights);
bool makeFolder(const QString &path, mode_t rights);

} // namespace Platform

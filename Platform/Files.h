#pragma once

#include <QString>

/// How all programs write files.
namespace Platform
{

/// Replaces the file in one step: readers find the old content or the new one, also after a crash. A new file
/// is for the user's eyes only, one that is there keeps its rights. Answers why that failed, or nothing; the
/// old file is untouched then.
QString replaceFile(const QString &path, const QByteArray &data);

} // namespace Platform

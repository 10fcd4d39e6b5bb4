#pragma once

#include <QString>

/// Where the programming and the other files of the product lie.
QString applicationSupportFolder();
/// Makes that folder and those above it, for the user's eyes only. Answers why that failed, or nothing.
QString makeApplicationSupportFolder();
/// A file with what earlier releases left: where they put it while it is there, else in that folder.
QString pathOfLegacyFile(const QString &name);

#pragma once

#include "Editor/Report/ProfileEntry.h"

/// What the profile tells of the installation and of the system.
namespace ProfilePages
{

struct Section {
    ProfilePage header;
    std::vector<ProfilePage> children;
};
/// All pages, with the log files that are there now.
std::vector<Section> sections();

/// Those that the archive holds as documents.
std::vector<ProfilePage> pagesToWrite();
/// What the system says of crashes of the two programs. Never their memory, which holds what was typed.
ProfilePage crashReports();
/// A file's facts and its last lines.
ProfilePage logPage(const QString &path);

} // namespace ProfilePages

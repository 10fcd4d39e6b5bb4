#pragma once

#include "Platform/Applications.h"
#include "Platform/DesktopEntries.h"
#include "Platform/Linux/LinuxProcesses.h"
#include "Platform/Linux/X11Windows.h"

#include <map>

namespace Platform
{

/// Which applications users see in the processes and their windows.
///
/// Programs run helpers, are started by scripts, and many run anew for each window. All that is one run, and
/// one application, from its first process to the end of its last. What the windows of a process say to be is
/// an application beside it: a program can be several, as the parts of an office program are.
class LinuxPrograms
{
public:
    /// All windows that the processes have shown, each with its application.
    using Windows = std::map<X11Windows::Window, Application>;

    explicit LinuxPrograms(const QStringList &entryFolders) : entries_(entryFolders) {}

    /// Fills in the windows' applications. An application stays the same object while it runs.
    Applications applicationsOf(const std::vector<LinuxProcess> &processes, Windows &windows);
    const QSet<QString> &scripts() { return entries_.scripts(); }

private:
    struct Key {
        QString program; ///< its file's name, in small letters
        QString entry = {};
        bool hasWindows = false;

        bool operator<(const Key &other) const
        {
            return std::tie(program, entry, hasWindows) <
                   std::tie(other.program, other.entry, other.hasWindows);
        }
    };
    Application keep(const Key &key, const std::function<RunningApplication()> &make);

    DesktopEntries entries_;
    std::map<Key, Application> before_;
    std::map<Key, Application> now_;
};

} // namespace Platform

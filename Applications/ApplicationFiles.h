#pragma once

#include "Platform/DesktopEntries.h"
#include "Platform/Notifications.h"

/// Which application a program's file belongs to. An application is a folder "Name.app" whose program lies in
/// its "Contents/MacOS", the desktop file that tells the desktop of it, or a program by itself. Documents
/// name applications of other machines too, so a file that is not there is none the worse.

/// How an application is recognised, by the numbers that documents hold.
enum class ApplicationStyle : qint64 { Unknown, Executable, Application, Folder, Java, Wineskin };

ApplicationStyle defaultStyleForURL(const QString &path);

/// An application, or a program that Wine or Java runs: it can be followed, but opens no files.
bool canBeFollowed(const QString &path);

/// The application that the program belongs to, with symbolic links resolved.
QString effectiveURLForExecutableURL(const QString &executable);

/// What must be known of an application's file to recognise it while it runs.
struct ApplicationFile {
    QString URL = {};
    ApplicationStyle style = ApplicationStyle::Unknown;
    QString name = {};         ///< that users know, as far as the file tells it
    QStringList programs = {}; ///< the running names of what a desktop file starts
    bool needsOptions = false; ///< so it is only a part of that program
};
ApplicationFile applicationFile(const QString &path);

/// These take the path of a program that runs, which has no links, and leave its file alone: that can lie on
/// a network share that hangs.
QString applicationOfProgram(const QString &executable);
/// Applications match by their names, wherever they are installed.
bool executableURLMatchesTargetURL(const QString &executable, const QString &target);
/// The Java runtime, which runs programs of others.
bool isJavaExecutableURL(const QString &path);
/// A Windows program inside an application that was wrapped around it.
bool isWineskinExecutableURL(const QString &path);

bool isSameFileName(const QString &path, const QString &other);
/// The innermost folder "Name.app" around the file, or the path itself.
QString vxw_enclosingAppBundleURL(const QString &path);

/// The name that users know, as far as the file tells it.
QString applicationNameForURL(const QString &path);
/// The same for what is drawn, which waits for no file: until that has answered, its own name has to do. The
/// notification tells when another one is known.
QString shownApplicationName(const QString &path);
extern const Platform::NotificationName ApplicationNameFound;
/// Its icon's name in the icon theme, or the icon's path; empty when no desktop entry tells one.
QString applicationIconForURL(const QString &path);

/// Those of the desktop's menus. The user's own entries hide the system's.
std::vector<Platform::DesktopEntry> installedApplications();

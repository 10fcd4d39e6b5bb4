#pragma once

#include <QString>

/// The folders that programs keep their things in. All lie below one root, which is the machine's own unless
/// a test, or a program that runs beside the user's own, moves it.
namespace Platform::Folders
{

/// An empty path goes back to the machine's own folders.
void setRoot(const QString &path);

/// The user's home folder; below another root its folder "home".
QString home();

/// The product's own folders, each "Gantrix" in one of the desktop's (XDG). Below another root the variables
/// that move those count for nothing.
///
/// Where only "~/Library" holds a programming, as earlier releases left it, all of them lie there instead.
/// That is decided at the first question, for as long as the program runs.
QString data();
QString settings();
QString settingsOfHost();
QString logs();
/// Where the programs tell each other that they run.
QString running();
/// Where all of the user's programs keep their data, each in a folder of its own.
QString dataOfAll();
/// What stands in for a path whose disk can't be written: one in memory, below a folder that only the user
/// may enter. Empty where there is none.
QString inMemory(const QString &path);
/// The same, once the folders above it are there.
QString madeInMemory(const QString &path);
/// The data folder of earlier releases.
QString olderData();

/// The user's Library folder, "~/Library".
QString userLibrary();
/// The Library folder of the whole machine, "/Library".
QString localLibrary();
/// The folder that holds the home folders of the machine's users.
QString users();

/// Makes the folder, and only it, unless it is there; only the user may enter it. Answers whether it is
/// there.
bool makePrivateFolder(const QString &path);
/// The same with the folders above it, but for the home folder. Answers why that failed, or nothing.
QString makePrivateFolders(const QString &path);

/// The text with the user's home folder, in any letter case, replaced by "USER" in the folder of all users.
QString anonymized(const QString &text);

} // namespace Platform::Folders

#pragma once

#include <QStringList>

/// What the system's files tell of this computer, for people who look for a fault. Nothing is run or changed.
namespace Platform::SystemFacts
{

QString processor();
/// The names and identifiers of all HID devices, also of those that nobody here uses.
QStringList attachedDevices();
/// The name that the user logs in with.
QString accountName();

/// The file that starts the program of that name at login; empty when there is none.
QString autostartEntry(const QString &name);
/// The files of udev rules whose names hold the word, those that count most first.
QStringList ruleFiles(const QString &word);
bool isModuleLoaded(const QString &module);

struct Node {
    QString path;
    QString rights;         ///< "rw-rw----"
    bool mayRead, mayWrite; ///< this user
};
/// Those through which devices are read and made.
std::vector<Node> deviceNodes();

/// Its program first. Empty for a process that is gone, or is another user's.
QStringList openFiles(qint64 processId);

} // namespace Platform::SystemFacts

#pragma once

#include <QString>

#include <map>

/// How the programs of one product find each other among the user's processes, before they have a window and
/// whether or not the desktop has a file for them. Each holds a lock on a file named after it, which the
/// system takes back however the process ends.
namespace Platform::OwnPrograms
{

/// This process is the application with that identifier, from now to its end. Answers false when another one
/// is.
bool announce(const QString &identifier);
/// The identifiers that other processes have announced, by process. From any thread.
std::map<qint64, QString> others();
/// The folder that changes with each announcement. It exists.
QString folder();

} // namespace Platform::OwnPrograms

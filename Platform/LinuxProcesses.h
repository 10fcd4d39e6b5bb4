#pragma once

#include <QString>

#include <vector>

/// What the system tells of processes, and which of them users take for applications.
namespace Platform
{

struct LinuxProcess {
    qint64 processId = 0;
    qint64 parentProcessId = 0;
    qint64 startTime = 0; ///< tells two processes apart that had the same number
    QString executable;   ///< of a script its own file, not the interpreter's

    QString windowClass = {}; ///< what its first window says that it belongs to
    bool hasWindows = false;
};

/// The processes whose program we may know, which are those of our user, in the order of their numbers.
std::vector<LinuxProcess> readProcesses(const QString &folder = "/proc");

/// Programs run helpers and are started by scripts of their own name. Processes of one name along one line of
/// descent are one application: those with windows count, or else the topmost. Those with windows come first.
std::vector<LinuxProcess> applicationsAmong(std::vector<LinuxProcess> processes);

} // namespace Platform

#pragma once

#include <QString>

#include <map>
#include <optional>
#include <tuple>
#include <vector>

/// What the system tells of processes, and what users take for applications.
namespace Platform
{

struct LinuxProcess {
    qint64 processId = 0;
    qint64 parentProcessId = 0;
    QString executable; ///< of a script its own file, not the interpreter's
    bool hasWindows = false;
    QString windowClass = {}; ///< the application that its windows say to belong to
};

/// The processes whose program we may know, which are those of our user.
class LinuxProcesses
{
public:
    explicit LinuxProcesses(const QString &folder = "/proc") : folder_(folder) {}

    /// In the order of their numbers. Of those that are known it only asks whether they still run the same
    /// program.
    std::vector<LinuxProcess> read();
    void forget(qint64 processId) { known_.erase(processId); }

private:
    struct Known {
        quint64 node = 0; ///< of its folder: tells it from an earlier one with its number
        QByteArray program;
        std::optional<LinuxProcess> process = {};
        int readings = 0;
    };
    QString folder_;
    std::map<qint64, Known> known_;
};

/// What makes processes one application.
struct LinuxProgram {
    QString name;
    bool hasWindows;
    QString windowClass; ///< tells the programs of an interpreter apart

    bool operator<(const LinuxProgram &other) const
    {
        return std::tie(name, hasWindows, windowClass) <
               std::tie(other.name, other.hasWindows, other.windowClass);
    }
};
LinuxProgram programOf(const LinuxProcess &process);

/// The applications, each with its first process. Programs run helpers of their own name, are started by
/// scripts of that name, and many run anew for each window: to users all that is one application.
std::map<LinuxProgram, LinuxProcess> applicationsAmong(const std::vector<LinuxProcess> &processes);

} // namespace Platform

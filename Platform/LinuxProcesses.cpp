#include "Platform/LinuxProcesses.h"

#include <QDir>
#include <QStandardPaths>

#include <algorithm>
#include <unordered_set>

namespace Platform
{

namespace
{

QStringView fileName(const QString &path) { return QStringView(path).mid(path.lastIndexOf('/') + 1); }

QByteArray contents(const QString &path, qint64 sizeAtMost = 4096)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.read(sizeAtMost) : QByteArray();
}

/// Whether the file is a script that starts with the name of that interpreter.
bool isScriptFor(const QString &interpreter, const QString &path)
{
    const QByteArray start = contents(path, 256);
    if (!start.startsWith("#!"))
        return false;
    const QStringList words =
        QString::fromUtf8(start.mid(2, start.indexOf('\n') - 2)).simplified().split(' ');
    const bool isLookedUp = words.size() > 1 && words[0].endsWith("/env");
    const QString named = isLookedUp ? QStandardPaths::findExecutable(words[1]) : words[0];
    return QFileInfo(named).canonicalFilePath() == interpreter;
}

/// An interpreter gets the script as the first argument that is no option.
QString scriptOf(const QString &interpreter, const QByteArray &commandLine)
{
    const QList<QByteArray> arguments = commandLine.split('\0').mid(1);
    const auto script =
        std::ranges::find_if(arguments, [](const auto &each) { return !each.startsWith('-'); });
    if (script == arguments.end() || !script->startsWith('/'))
        return {};
    const QString path = QFile::decodeName(*script);
    return isScriptFor(interpreter, path) ? path : QString();
}

} // namespace

std::vector<LinuxProcess> readProcesses(const QString &folder)
{
    std::vector<LinuxProcess> processes;
    for (const QString &name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::NoSort)) {
        LinuxProcess process;
        process.processId = name.toLongLong();
        if (process.processId <= 0)
            continue;
        const QString path = folder + '/' + name;
        process.executable = QFile::symLinkTarget(path + "/exe");
        // The program's name stands in parentheses and may hold anything.
        const QByteArray status = contents(path + "/stat");
        const QList<QByteArray> fields = status.mid(status.lastIndexOf(')') + 2).split(' ');
        constexpr int parentField = 1;
        constexpr int startTimeField = 19;
        if (process.executable.isEmpty() || fields.size() <= startTimeField)
            continue;
        process.parentProcessId = fields[parentField].toLongLong();
        process.startTime = fields[startTimeField].toLongLong();
        process.executable.remove(" (deleted)"); // an update replaced it
        if (const QString script = scriptOf(process.executable, contents(path + "/cmdline"));
            !script.isEmpty())
            process.executable = script;
        processes.push_back(std::move(process));
    }
    std::ranges::sort(processes, {}, &LinuxProcess::processId);
    return processes;
}

std::vector<LinuxProcess> applicationsAmong(std::vector<LinuxProcess> processes)
{
    /// Null too when the parent has ended and a younger process has its number.
    const auto parentOf = [&](const LinuxProcess *process) -> const LinuxProcess * {
        const auto parent =
            std::ranges::lower_bound(processes, process->parentProcessId, {}, &LinuxProcess::processId);
        const bool isParent = parent != processes.end() && parent->processId == process->parentProcessId &&
                              parent->startTime <= process->startTime;
        return isParent && &*parent != process ? &*parent : nullptr;
    };

    std::unordered_set<qint64> parts;
    for (const LinuxProcess &process : processes) {
        for (const LinuxProcess *parent = parentOf(&process); parent; parent = parentOf(parent)) {
            if (fileName(parent->executable).compare(fileName(process.executable), Qt::CaseInsensitive) != 0)
                continue;
            if (!process.hasWindows)
                parts.insert(process.processId);
            else if (!parent->hasWindows)
                parts.insert(parent->processId);
        }
    }
    std::erase_if(processes, [&](const LinuxProcess &process) { return parts.contains(process.processId); });
    std::ranges::stable_partition(processes, &LinuxProcess::hasWindows);
    return processes;
}

} // namespace Platform

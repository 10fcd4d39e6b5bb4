#include "Platform/Linux/LinuxPrograms.h"

#include <QFileInfo>

#include <algorithm>

namespace Platform
{

namespace
{

RunningApplication described(const LinuxProcess &process, const QString &program, const DesktopEntry *entry)
{
    RunningApplication application{.processId = process.processId,
                                   .parentProcessId = process.parentProcessId,
                                   .executable = program,
                                   .name = QFileInfo(program).fileName(),
                                   .activationPolicy = ActivationPolicy::Prohibited,
                                   .run = process.processId};
    if (entry) {
        application.name = entry->localizedName;
        application.bundle = entry->path;
        application.bundleIdentifier = entry->identifier;
        application.bundleName = entry->name;
    }
    return application;
}

const LinuxProcess *withId(qint64 processId, const std::vector<LinuxProcess> &processes)
{
    const auto found = std::ranges::lower_bound(processes, processId, {}, &LinuxProcess::processId);
    return found != processes.end() && found->processId == processId ? &*found : nullptr;
}

} // namespace

Application LinuxPrograms::keep(const Key &key, const std::function<RunningApplication()> &make)
{
    Application &application = now_[key];
    if (const auto known = before_.find(key); !application && known != before_.end())
        application = known->second;
    if (!application)
        application = std::make_shared<const RunningApplication>(make());
    return application;
}

QString LinuxPrograms::startedProgram(const LinuxProcess &process, const std::vector<LinuxProcess> &processes)
{
    const QString own = entries_.startedProgram(process.executable);
    if (entries_.entryForProgram(own))
        return own;
    if (const auto known = known_.find(process.processId); known != known_.end())
        return known->second.application.isEmpty() ? own : known->second.application;
    // A script that has ended since the last look leaves an orphan in its group. That can be the group of the
    // whole desktop, but what others start there has a parent in it.
    const LinuxProcess *parent = withId(process.parentProcessId, processes);
    const bool isOrphan = !parent || parent->group != process.group;
    const auto hasStartedIt = [&](const auto &known) {
        const LinuxProcess &other = known.second.process;
        return other.isShellScript && !known.second.application.isEmpty() &&
               (other.processId == process.parentProcessId ||
                (isOrphan && other.group == process.group && !withId(other.processId, processes)));
    };
    const auto script = std::ranges::find_if(known_, hasStartedIt);
    return script == known_.end() ? own : script->second.application;
}

Applications LinuxPrograms::applicationsOf(const std::vector<LinuxProcess> &processes, Windows &windows)
{
    before_ = std::exchange(now_, {});
    for (const LinuxProcess &process : processes) {
        const QString started = startedProgram(process, processes);
        const QString program = entries_.nameOfProgram(started);
        const Application run =
            keep({program}, [&] { return described(process, started, entries_.entryForProgram(started)); });
        // Before it becomes the program that it is to start, a process is a copy of its parent.
        const LinuxProcess *parent = withId(process.parentProcessId, processes);
        const bool isCopy = parent && parent->executable == process.executable && !process.isShellScript;
        known_[process.processId] = {process, run->bundle.isEmpty() || isCopy ? QString() : started};
        // Documents may name the helper.
        if (started != process.executable)
            keep({program, false, entries_.nameOfProgram(process.executable)}, [&] {
                RunningApplication helper = described(process, process.executable, nullptr);
                helper.run = run->run;
                return helper;
            });
        for (auto window = windows.lower_bound({process.processId});
             window != windows.end() && window->first.processId == process.processId; ++window) {
            const DesktopEntry *named = entries_.entryForWindow(window->first.names);
            const DesktopEntry *entry = named ? named : entries_.entryForProgram(started);
            window->second = keep({program, true, entry ? entry->path : QString()}, [&] {
                RunningApplication shown = described(process, process.executable, entry);
                shown.activationPolicy = ActivationPolicy::Regular;
                shown.isNamedByWindows = named;
                shown.run = run->run;
                return shown;
            });
        }
    }
    std::erase_if(known_, [&](const auto &known) { return !withId(known.first, processes); });
    Applications applications;
    for (const auto &[key, application] : now_)
        applications.push_back(application);
    return applications;
}

} // namespace Platform

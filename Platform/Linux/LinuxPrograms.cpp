#include "Platform/Linux/LinuxPrograms.h"

#include <QFileInfo>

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

Applications LinuxPrograms::applicationsOf(const std::vector<LinuxProcess> &processes, Windows &windows)
{
    before_ = std::exchange(now_, {});
    for (const LinuxProcess &process : processes) {
        const QString started = entries_.startedProgram(process.executable);
        const QString program = QFileInfo(started).fileName().toLower();
        const Application run =
            keep({program}, [&] { return described(process, started, entries_.entryForProgram(started)); });
        // Documents may name the helper.
        if (started != process.executable)
            keep({QFileInfo(process.executable).fileName().toLower()}, [&] {
                RunningApplication helper = described(process, process.executable, nullptr);
                helper.run = run->run;
                return helper;
            });
        for (auto window = windows.lower_bound({process.processId});
             window != windows.end() && window->first.processId == process.processId; ++window) {
            const DesktopEntry *named = entries_.entryForWindow(window->first.names);
            const DesktopEntry *entry = named ? named : entries_.entryForProgram(started);
            window->second = keep({program, entry ? entry->path : QString(), true}, [&] {
                RunningApplication shown = described(process, process.executable, entry);
                shown.activationPolicy = ActivationPolicy::Regular;
                shown.isNamedByWindows = named;
                shown.run = run->run;
                return shown;
            });
        }
    }
    Applications applications;
    for (const auto &[key, application] : now_)
        applications.push_back(application);
    return applications;
}

} // namespace Platform

#include "Platform/Simulated/SimulatedApplications.h"

#include <QFileInfo>

namespace Platform
{

Application SimulatedApplications::make(const QString &path, RunningApplication details)
{
    const QFileInfo file(path);
    if (details.processId == 0)
        details.processId = ++lastProcessId_;
    if (details.run == 0)
        details.run = details.processId;
    if (details.name.isEmpty())
        details.name = file.completeBaseName();
    if (file.suffix() == "app") {
        details.executable = path + "/Contents/MacOS/" + file.completeBaseName();
        details.bundle = path;
        if (details.bundleName.isEmpty())
            details.bundleName = file.completeBaseName();
    } else {
        details.executable = path;
    }
    return std::make_shared<RunningApplication>(std::move(details));
}

Application SimulatedApplications::launch(const QString &path, RunningApplication details)
{
    const Application application = make(path, std::move(details));
    replace({}, {application});
    return application;
}

Application SimulatedApplications::show(const Application &application, const QString &desktopFile)
{
    return launch(application->executable,
                  {.bundle = desktopFile, .isNamedByWindows = true, .run = application->run});
}

void SimulatedApplications::quit(const Application &application)
{
    Applications gone = all();
    std::erase_if(gone, [&](const Application &each) { return each->run != application->run; });
    replace(gone, {});
    if (front() && front()->run == application->run)
        setFront(nullptr);
}

void SimulatedApplications::bringToFront(const Application &application) { setFront(application); }

void SimulatedApplications::replace(const Applications &gone, const Applications &started)
{
    Applications applications = all();
    for (const Application &application : gone)
        std::erase(applications, application);
    applications.insert(applications.end(), started.begin(), started.end());
    setAll(std::move(applications));
}

} // namespace Platform

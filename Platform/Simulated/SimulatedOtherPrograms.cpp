#include "Platform/Simulated/SimulatedOtherPrograms.h"

#include "Platform/Folders.h"
#include "Platform/Machine.h"

namespace Platform
{

/// The home folder of a simulated user lies elsewhere in every run.
static QString withTilde(QString text) { return text.replace(Folders::home() + '/', "~/"); }

bool SimulatedOtherPrograms::open(const QUrl &resource, const QString &application)
{
    desktop_.record(withTilde("open " + resource.toString(QUrl::PreferLocalFile) +
                              (application.isEmpty() ? "" : " with " + application)));
    return true;
}

void SimulatedOtherPrograms::run(const Script &script, std::function<void(const Outcome &)> finished)
{
    desktop_.record("script " + (script.path.isEmpty() ? script.source.trimmed().section('\n', -1)
                                                       : withTilde(script.path)));
    runs_.remove_if([](const Timer &timer) { return !timer.isValid(); });
    runs_.emplace_back().startOnce(
        now() + scriptSeconds, [finished, outcome = outcome] { finished(outcome); }, WhileModal::Fire);
}

} // namespace Platform

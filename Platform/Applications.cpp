#include "Platform/Applications.h"

#include <algorithm>

namespace Platform
{

const NotificationName RunningApplications::listChanged{"RunningApplicationsListChanged"};
const QString RunningApplications::listBefore = "before";
const QString RunningApplications::listNow = "now";
const NotificationName RunningApplications::frontChanged{"RunningApplicationsFrontChanged"};
const NotificationName RunningApplications::frontSourceChanged{"RunningApplicationsFrontSourceChanged"};

Application RunningApplications::withProcessId(qint64 processId) const
{
    const auto found = std::ranges::find(all_, processId, &RunningApplication::processId);
    return found == all_.end() ? nullptr : *found;
}

void RunningApplications::setAll(Applications applications)
{
    const Applications old = std::exchange(all_, std::move(applications));
    post(listChanged, this, {{listBefore, QVariant::fromValue(old)}, {listNow, QVariant::fromValue(all_)}});
}

void RunningApplications::setFront(Application application)
{
    front_ = std::move(application);
    post(frontChanged, this);
}

void RunningApplications::setFrontSource(FrontSource source)
{
    if (std::exchange(frontSource_, source) != source)
        post(frontSourceChanged, this);
}

} // namespace Platform

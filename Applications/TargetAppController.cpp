#include "Applications/TargetAppController.h"

#include "Applications/ProcessInfoController.h"
#include "Platform/Log.h"

using namespace Platform;

const Setting TargetAppRequirement::settings[] = {
    {.key = "Path", .property = {}, .field = &TargetAppRequirement::path_, .required = true},
    {.key = "Type", .property = {}, .field = &TargetAppRequirement::type_},
};
const HolderClass TargetAppRequirement::classObject{"TargetAppRequirement", &PropertyHolder::classObject,
                                                    make<TargetAppRequirement>, settings};

QString TargetAppRequirement::description() const
{
    return formatted("TargetAppRequirement <%@>: a:%@ t:%ld", PropertyHolder::description(),
                     path_.section('/', -1), type_);
}

// Without a mode the condition is switched on by its applications, so they are read first.
const Setting TargetAppController::settings[] = {
    {.key = "Requirements",
     .property = {},
     .field = &TargetAppController::readRequirements,
     .reading = Reading::Array},
    {.key = "Mode",
     .property = {},
     .field = &TargetAppController::readMode,
     .reading = Reading::Int,
     .minimum = Limit{Always, "[object intValue] >= TargetAppMode_Always"},
     .maximum = Limit{False, "[object intValue] <= TargetAppMode_False"}},
    {.key = "Enabled", .property = {}, .field = &TargetAppController::enabled_},
};
const HolderClass TargetAppController::classObject{"TargetAppController", &PropertyHolder::classObject,
                                                   make<TargetAppController>, settings};

QString TargetAppController::description() const
{
    return formatted("TargetAppController <%@>: e:%ld m:%ld", PropertyHolder::description(), enabled_, mode_);
}

bool TargetAppController::readRequirements(const QVariant &requirements)
{
    for (const QVariant &each : requirements.toList()) {
        const auto requirement = std::make_shared<TargetAppRequirement>();
        if (!isDictionary(each))
            logNotA("dict", "dictionary");
        else if (requirement->initWithDictionary(each.toMap()))
            appRequirements_.push_back(requirement);
    }
    enabled_ = !appRequirements_.empty();
    return true;
}

bool TargetAppController::readMode(const QVariant &mode)
{
    enabled_ = mode.toInt() != Always;
    mode_ = enabled_ ? mode.toInt() : True;
    return true;
}

QVariantMap TargetAppController::conditionDictionary() const
{
    const bool isNegated = mode_ != True;
    const auto layerOf = [isNegated](qint64 type) {
        switch (type) {
        case TargetAppRequirement::Running:
            return isNegated ? ProcessInfo::NotRunning : ProcessInfo::Running;
        case TargetAppRequirement::Background:
            return isNegated ? ProcessInfo::NotBackground : ProcessInfo::Background;
        default:
            return isNegated ? ProcessInfo::NotForeground : ProcessInfo::Foreground;
        }
    };
    QVariantList processes;
    for (const auto &each : appRequirements_)
        processes << QVariantMap{{"Path", each->path()}, {"Layer", qint64(layerOf(each->type()))}};
    return {{"Processes", processes},
            {"Mode", qint64(isNegated ? ProcessInfoController::All : ProcessInfoController::Any)},
            {"Enabled", enabled_}};
}

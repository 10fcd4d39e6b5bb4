#include "Applications/ProcessInfoController.h"

#include "Applications/TargetAppController.h"
#include "Basics/Localizers.h"
#include "Platform/Bundle.h"
#include "Platform/TextFormat.h"

#include <algorithm>

using namespace Platform;

const NotificationName ProcessInfoControllerChangedNotification{"ProcessInfoControllerChangedNotification"};
const NotificationName ProcessInfoControllerRequirementsSatisfiedChanged{
    "ProcessInfoControllerRequirementsSatisfiedChanged"};

namespace
{

using Requirements = ProcessInfoController::Requirements;

ProcessInfo *requirementFor(const ProcessInfo &info, const Requirements &requirements)
{
    const auto found =
        std::ranges::find_if(requirements, [&](const auto &each) { return each->isEqual(info); });
    return found == requirements.end() ? nullptr : found->get();
}

bool isCopyOf(const Requirements &requirements, const Requirements &others)
{
    return requirements.size() == others.size() && std::ranges::all_of(requirements, [&](const auto &each) {
               const ProcessInfo *other = requirementFor(*each, others);
               return other && each->isCopyOfProcessInfo(*other);
           });
}

Requirements copiesOf(const Requirements &requirements)
{
    Requirements copies;
    for (const auto &each : requirements)
        copies.push_back(each->copy());
    return copies;
}

} // namespace

// Documents hold requirements as dictionaries, inspectors and undo hold them as objects.
const Setting ProcessInfoController::settings[] = {
    {.key = "Mode", .field = &ProcessInfoController::mode_},
    {.key = "Processes",
     .property = {},
     .field = {&ProcessInfoController::storedProcesses, &ProcessInfoController::readProcesses},
     .reading = Reading::Array},
    {.property = "Processes",
     .field = {&ProcessInfoController::copiedRequirements, &ProcessInfoController::changeProcessesTo}},
    {.key = "Enabled",
     .property = {},
     .field = &ProcessInfoController::readEnabled,
     .reading = Reading::Bool},
    {.property = "Enabled", .field = &ProcessInfoController::shownEnabled},
};
const HolderClass ProcessInfoController::classObject{"ProcessInfoController", &PropertyHolder::classObject,
                                                     make<ProcessInfoController>, settings,
                                                     &ProcessInfoControllerChangedNotification};

std::shared_ptr<ProcessInfoController>
ProcessInfoController::processInfoControllerWithPath(const QString &path, qint64 layer)
{
    const auto info = ProcessInfo::processInfoWithPath(path, layer);
    if (!info)
        return nullptr;
    const auto condition = std::make_shared<ProcessInfoController>();
    condition->requirements_ = {info};
    condition->observeRequirements();
    return condition;
}

std::shared_ptr<ProcessInfoController>
ProcessInfoController::initWithTargetController(const TargetAppController *older)
{
    const auto condition = std::make_shared<ProcessInfoController>();
    return condition->initWithDictionary(older ? older->conditionDictionary()
                                               : QVariantMap{{"Enabled", false}})
               ? condition
               : nullptr;
}

bool ProcessInfoController::initWithDictionary(const QVariantMap &dictionary)
{
    if (!PropertyHolder::initWithDictionary(dictionary))
        return false;
    observeRequirements();
    return true;
}

QVariant ProcessInfoController::storedProcesses() const
{
    QVariantList dictionaries;
    for (const auto &each : requirements_)
        dictionaries << each->dictRepresentation();
    return dictionaries;
}

/// What can't be read is left out, the first requirement for an application counts.
bool ProcessInfoController::readProcesses(const QVariant &dictionaries)
{
    for (const QVariant &dictionary : dictionaries.toList()) {
        const auto info = std::make_shared<ProcessInfo>();
        if (isDictionary(dictionary) && info->initWithDictionary(dictionary.toMap()) &&
            !requirementFor(*info, requirements_))
            requirements_.push_back(info);
    }
    return true;
}

QVariant ProcessInfoController::copiedRequirements() const
{
    return QVariant::fromValue(copiesOf(requirements_));
}

bool ProcessInfoController::changeProcessesTo(const QVariant &requirements)
{
    const auto changed = requirements.value<Requirements>();
    if (isCopyOf(changed, requirements_))
        return false;
    requirements_ = copiesOf(changed);
    observeRequirements();
    return true;
}

bool ProcessInfoController::readEnabled(const QVariant &enabled)
{
    enabled_ = enabled.toBool();
    return true;
}

bool ProcessInfoController::commonPropertiesWithDictionary(QVariantMap &properties) const
{
    const auto shown = properties.take("Processes").value<Requirements>();
    bool changed = PropertyHolder::commonPropertiesWithDictionary(properties);
    Requirements common;
    for (const auto &each : shown) {
        const ProcessInfo *own = requirementFor(*each, requirements_);
        changed |= !own || !own->isCopyOfProcessInfo(*each);
        if (!own)
            continue;
        if (!own->isCopyOfProcessInfo(*each))
            each->setTargetLayer(ProcessInfo::Mixed);
        common.push_back(each);
    }
    properties["Processes"] = QVariant::fromValue(common);
    return changed;
}

void ProcessInfoController::observeRequirements()
{
    observations_.clear();
    for (const auto &each : requirements_)
        observations_.observe(ProcessInfoTargetLayerSatisfiedChanged, each.get(),
                              [this](const auto &) { updateRequirementsSatisfied(); });
    updateRequirementsSatisfied();
}

void ProcessInfoController::recalculateRequirementsSatisfied()
{
    for (const auto &each : Requirements(requirements_))
        each->recalculateTargetLayerSatisfied();
}

void ProcessInfoController::updateRequirementsSatisfied()
{
    const auto isMet = [](const auto &each) { return each->targetLayerSatisfied(); };
    const bool isSatisfied = requirements_.empty() ||
                             (mode_ == Any && std::ranges::any_of(requirements_, isMet)) ||
                             (mode_ == All && std::ranges::all_of(requirements_, isMet));
    if (isSatisfied == requirementsSatisfied_)
        return;
    requirementsSatisfied_ = isSatisfied;
    post(ProcessInfoControllerRequirementsSatisfiedChanged, this);
}

Requirements ProcessInfoController::copiesOfOthers(const ProcessInfo &info) const
{
    Requirements copies = copiesOf(requirements_);
    std::erase_if(copies, [&](const auto &each) { return each->isEqual(info); });
    return copies;
}

void ProcessInfoController::doAddProcessInfo(const std::shared_ptr<ProcessInfo> &info)
{
    if (!info)
        return;
    Requirements requirements = copiesOfOthers(*info);
    requirements.push_back(info);
    doChange("Processes", QVariant::fromValue(requirements));
}

void ProcessInfoController::doRemoveProcessInfo(const std::shared_ptr<ProcessInfo> &info)
{
    if (info)
        doChange("Processes", QVariant::fromValue(copiesOfOthers(*info)));
}

QString ProcessInfoController::displayIcon() const
{
    return requirements_.size() == 1 ? requirements_.front()->URL() : QString();
}

QString ProcessInfoController::displayName() const
{
    switch (requirements_.size()) {
    case 0:
        return Bundle::localized("Application");
    case 1:
        return requirements_.front()->displayName();
    default:
        return formatted(Bundle::localized("%lu applications"), requirements_.size());
    }
}

QString ProcessInfoController::settingsToolTip() const
{

    Requirements sorted = requirements_;
    std::ranges::sort(sorted, {}, &ProcessInfo::displayName);
    QString text;
    for (const auto &each : sorted) {
        if (!each->displayName().isEmpty())
            text += formatted("\r\t%@ (%@)", each->displayName(),
                              ProcessInfo::stringForLayer(each->targetLayer()));
    }
    return localized("Applications: %@", text.isEmpty() ? localized("None") : text);
}

#pragma once

#include "Applications/ProcessInfo.h"

class TargetAppController;

extern const Platform::NotificationName ProcessInfoControllerChangedNotification;
/// Posted when `requirementsSatisfied` has changed.
extern const Platform::NotificationName ProcessInfoControllerRequirementsSatisfiedChanged;

/// A condition on running applications: requirements of which any or all must be met. Its owner decides what
/// its switch means. The requirements belong to it alone; whoever gives or gets some has copies.
class ProcessInfoController : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    /// No two are of the same application.
    using Requirements = std::vector<std::shared_ptr<ProcessInfo>>;
    enum Mode : qint64 { Any, All };

    /// Null when there can't be such a condition.
    static std::shared_ptr<ProcessInfoController> processInfoControllerWithPath(const QString &path,
                                                                                qint64 layer);
    /// From what older documents hold; without that an empty condition that is switched off.
    static std::shared_ptr<ProcessInfoController> initWithTargetController(const TargetAppController *older);

    bool initWithDictionary(const QVariantMap &dictionary) override;
    bool commonPropertiesWithDictionary(QVariantMap &properties) const override;

    bool enabled() const { return enabled_; }
    void setEnabled(bool enabled) { enabled_ = enabled; }
    qint64 mode() const { return mode_; }
    const Requirements &requirements() const { return requirements_; }
    size_t requirementCount() const { return requirements_.size(); }

    /// Whether the condition holds, which it does without requirements.
    bool requirementsSatisfied() const { return requirementsSatisfied_; }
    void recalculateRequirementsSatisfied();

    /// The user's edits. An added requirement replaces that of the same application.
    void doAddProcessInfo(const std::shared_ptr<ProcessInfo> &info);
    void doRemoveProcessInfo(const std::shared_ptr<ProcessInfo> &info);
    void doChangeModeTo(qint64 mode) { doChange("Mode", mode); }

    QString displayName() const;
    /// The application whose icon stands for the condition. Empty unless it names just one.
    QString displayIcon() const;
    QString settingsToolTip() const;

protected:
    void settingChanged(const Setting &) override { updateRequirementsSatisfied(); }

private:
    static const Setting settings[];
    QVariant storedProcesses() const;
    bool readProcesses(const QVariant &dictionaries);
    QVariant copiedRequirements() const;
    bool changeProcessesTo(const QVariant &requirements);
    bool readEnabled(const QVariant &enabled);
    QVariant shownEnabled() const { return enabled_; }

    Requirements copiesOfOthers(const ProcessInfo &info) const;
    void observeRequirements();
    void updateRequirementsSatisfied();

    bool enabled_ = true;
    qint64 mode_ = Any;
    Requirements requirements_;
    bool requirementsSatisfied_ = true;
    Platform::Observations observations_;
};

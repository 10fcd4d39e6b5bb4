#pragma once

#include "Basics/PropertyHolder.h"

/// An application in a group's condition as older documents hold it, and where it must be.
class TargetAppRequirement : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }
    QString description() const override;

    enum Type : qint64 { Foreground, Background, Running };
    const QString &path() const { return path_; }
    qint64 type() const { return type_; }
    bool isEqual(const TargetAppRequirement &other) const
    {
        return type_ == other.type_ && path_ == other.path_;
    }

private:
    static const Setting settings[];

    QString path_;
    qint64 type_ = Running;
};

/// Reads a group's condition on running applications as older documents hold it. It is only ever converted,
/// never written.
class TargetAppController : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }
    QString description() const override;

    /// Whether the group runs while any of the applications is at its place, or while none is. "Always" is
    /// read as a condition that is switched off.
    enum Mode { Always, True, False };
    qint32 mode() const { return mode_; }
    bool enabled() const { return enabled_; }
    const std::vector<std::shared_ptr<TargetAppRequirement>> &appRequirements() const
    {
        return appRequirements_;
    }

    /// The same condition as documents hold it today.
    QVariantMap conditionDictionary() const;

private:
    static const Setting settings[];
    bool readRequirements(const QVariant &requirements);
    bool readMode(const QVariant &mode);

    qint32 mode_ = True;
    bool enabled_ = false;
    std::vector<std::shared_ptr<TargetAppRequirement>> appRequirements_;
};

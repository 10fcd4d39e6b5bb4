#pragma once

#include "Platform/Notifications.h"

/// Something whose controls can drive the programming: an entry of the list of input sources.
class ActivitySource : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    virtual void start() { active_ = true; }
    virtual void stop() { active_ = false; }
    bool active() const { return active_; }

    virtual QString name() const = 0;
    virtual QString manufacturer() const = 0;
    virtual QString type() const = 0;
    /// 0 for the only one of its kind, else 1, 2, 3 and so on.
    virtual quint64 index() const = 0;
    /// Whether the user is not to see it.
    virtual bool hidden() const { return false; }

    /// Names the source in stored settings: its kind, the version of the text, and what tells it apart, with
    /// colons between them.
    virtual QString sourceDescriptor() const = 0;
    /// The fields of the pattern may be "*", which stands for any.
    virtual bool matchesSourceDescriptor(const QString &pattern) const = 0;

    QString userVisibleName() const;
    /// Negative when it comes before the other in lists.
    int compareSourceName(const ActivitySource &other) const;

    QString description() const override;

private:
    bool active_ = false;
};

/// From a source whose names or settings have changed.
extern const Platform::NotificationName ActivitySourceChangedNotification;

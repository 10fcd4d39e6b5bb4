#pragma once

#include "Platform/Notifications.h"

#include <QString>

#include <memory>
#include <vector>

namespace Platform
{

/// How a program shows itself: with windows, only beside those of others, or not at all.
enum class ActivationPolicy { Regular, Accessory, Prohibited };

/// One run of a program. Two are the same run when they are the same object.
struct RunningApplication {
    qint64 processId = 0;
    qint64 parentProcessId = 0;
    QString executable = {}; ///< the path of its program
    QString name = {};       ///< as users know it
    ActivationPolicy activationPolicy = ActivationPolicy::Regular;

    /// What the desktop knows of it; empty for a program that is not an application. The bundle is an
    /// application's folder or its desktop file.
    QString bundle = {};
    QString bundleIdentifier = {};
    QString bundleName = {}; ///< the same in every language
};

using Application = std::shared_ptr<const RunningApplication>;
using Applications = std::vector<Application>;

/// The programs that the user runs, and which of them is in front.
class RunningApplications : public Object
{
public:
    /// Posted when applications came or went, with the whole list as it was and as it is.
    static const NotificationName listChanged;
    static const QString listBefore;
    static const QString listNow;
    /// Posted when another application is in front.
    static const NotificationName frontChanged;

    const Applications &all() const { return all_; }
    /// Null when none is, or when the desktop doesn't tell.
    const Application &front() const { return front_; }
    Application withProcessId(qint64 processId) const;

    /// Some desktops don't tell when programs without windows come and go. While anyone holds what this
    /// answers, they are looked for.
    virtual std::shared_ptr<void> lookForHidden() { return nullptr; }

protected:
    void setAll(Applications applications);
    void setFront(Application application);

private:
    Applications all_;
    Application front_;
};

} // namespace Platform

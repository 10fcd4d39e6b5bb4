#pragma once

#include "Platform/Notifications.h"

#include <QString>

#include <memory>
#include <vector>

namespace Platform
{

/// How a program shows itself: with windows, only beside those of others, or not at all.
enum class ActivationPolicy { Regular, Accessory, Prohibited };

/// What users take for an application, from its start to its end. Two are the same when they are the same
/// object.
struct RunningApplication {
    qint64 processId = 0;
    qint64 parentProcessId = 0;
    QString executable = {}; ///< the path of its program, without links
    QString name = {};       ///< as users know it
    ActivationPolicy activationPolicy = ActivationPolicy::Regular;

    /// What the desktop knows of it; empty for a program that is not an application. The bundle is an
    /// application's folder or its desktop file.
    QString bundle = {};
    QString bundleIdentifier = {};
    QString bundleName = {}; ///< the same in every language
    /// Otherwise the bundle is one of those that start the program.
    bool isNamedByWindows = false;

    /// The same for all applications that one run of a program is; 0 where only its windows are known.
    qint64 run = 0;
};

using Application = std::shared_ptr<const RunningApplication>;
using Applications = std::vector<Application>;

/// Who tells which application is in front. GNOME tells only its own extensions, and ours may be missing.
enum class FrontSource { Desktop, MissingExtension, Nobody };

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
    /// As the first who followed the applications found it.
    FrontSource frontSource() const { return frontSource_; }
    static const NotificationName frontSourceChanged;
    Application withProcessId(qint64 processId) const;

    enum class Programs { WithWindows, All };
    /// Those of other makers are followed while anyone holds what this answers. Some desktops don't tell when
    /// programs without windows come and go, which costs time to find out.
    virtual std::shared_ptr<void> follow(Programs) { return nullptr; }
    /// Whether what is told now was so already when someone began to follow it, and is no news.
    bool isCatchingUp() const { return isCatchingUp_; }
    /// Makes a call that tells such things.
    void catchUp(const std::function<void()> &call)
    {
        const bool wasCatchingUp = std::exchange(isCatchingUp_, true);
        call();
        isCatchingUp_ = wasCatchingUp;
    }

protected:
    void setAll(Applications applications);
    void setFront(Application application);
    void setFrontSource(FrontSource source);
    void setCatchingUp(bool isCatchingUp) { isCatchingUp_ = isCatchingUp; }

private:
    Applications all_;
    Application front_;
    FrontSource frontSource_ = FrontSource::Desktop;
    bool isCatchingUp_ = false;
};

} // namespace Platform

#pragma once

#include "Platform/Linux/BusService.h"
#include "Platform/Linux/X11Windows.h"

#include <QDeadlineTimer>

#include <optional>

namespace Platform
{

/// For Wayland desktops that run a piece of ours, which tells of their own windows over the user's bus. Of
/// those on the session's X server that server tells, since only it knows the processes of programs in a
/// sandbox. While our piece doesn't run, only these are known.
class ServiceWindows : public DesktopWindows
{
public:
    std::vector<Window> all() override;
    Window active() override;
    FrontSource source() const override { return isTold_ ? FrontSource::Desktop : silence_; }

protected:
    /// The lock is what tells by "GetActive" whether the screen is locked: the lock screen can be a window,
    /// and the X server knows nothing of it.
    ServiceWindows(std::function<void()> changed, FrontSource silence, const BusService::Object &lock);

    /// A list with the process, the names and whether it has the keyboard for each window. One on the X
    /// server comes as 0 and no names. Anything else is silence.
    void take(const QVariant &windows);
    bool isTold() const { return isTold_; }
    std::chrono::milliseconds restOfStart() const
    {
        return std::chrono::milliseconds(start_.remainingTime());
    }

private:
    const QDeadlineTimer start_{longestStart};
    const std::function<void()> changed_;
    const FrontSource silence_;
    bool isTold_ = false;
    X11Windows onServer_{changed_};
    std::vector<Window> own_;
    std::optional<Window> active_; ///< nothing where the X server knows
    bool isLocked_ = false;
    BusService lock_;
};

} // namespace Platform

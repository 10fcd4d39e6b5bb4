#pragma once

#include "Platform/Linux/X11Windows.h"

#include <QVariant>

#include <optional>

namespace Platform
{

/// For Wayland desktops that run a piece of ours, which tells of their own windows over the user's bus. Of
/// those on the session's X server that server tells, since only it knows the processes of programs in a
/// sandbox.
class ServiceWindows : public DesktopWindows
{
public:
    std::vector<Window> all() override;
    Window active() override;
    FrontSource source() const override { return isTold_ ? FrontSource::Desktop : silence_; }

protected:
    ServiceWindows(std::function<void()> changed, FrontSource silence);

    /// A list with the process, the names and whether it has the keyboard for each window. One on the X
    /// server comes as 0 and no names. Anything else is silence: the desktop is locked, starts anew, or
    /// doesn't run our piece.
    void take(const QVariant &windows);
    bool isTold() const { return isTold_; }

    const std::function<void()> changed_;

private:
    const FrontSource silence_;
    bool isTold_ = false;
    std::unique_ptr<X11Windows> onServer_;
    std::vector<Window> own_;
    std::optional<Window> active_; ///< nothing where the X server knows
};

} // namespace Platform

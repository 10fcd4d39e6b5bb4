#pragma once

#include "Platform/Linux/XkbLayout.h"

namespace Platform
{

/// Which layout is on, as a Wayland desktop tells. Its X server hears of a change only while one of the
/// windows there has the keyboard.
class DesktopLayout
{
public:
    virtual ~DesktopLayout() = default;
    DesktopLayout(const DesktopLayout &) = delete;
    DesktopLayout &operator=(const DesktopLayout &) = delete;

    /// Null in a session whose desktop doesn't tell, and under Xorg, which knows it itself.
    static std::unique_ptr<DesktopLayout> ofSession(std::function<void()> changed);

    /// Nothing until the desktop has told. Nobody waits for it.
    const std::optional<XkbNames> &names() const { return names_; }

protected:
    explicit DesktopLayout(std::function<void()> changed) : changed_(std::move(changed)) {}
    void tell(const std::optional<XkbNames> &names);

private:
    std::function<void()> changed_;
    std::optional<XkbNames> names_;
};

} // namespace Platform

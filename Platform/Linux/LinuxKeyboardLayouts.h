#pragma once

#include "Platform/KeyboardLayout.h"

namespace Platform
{

class DesktopLayout;

/// The layout that a Wayland desktop tells, or that of the X server, with changes as they come; or else the
/// one of the system's keyboard settings.
class LinuxKeyboardLayouts : public KeyboardLayouts
{
public:
    LinuxKeyboardLayouts();
    ~LinuxKeyboardLayouts() override;

    std::shared_ptr<const KeyboardLayoutData> current() override { return current_; }
    void setChangeHandler(std::function<void()> handler) override { handler_ = std::move(handler); }

private:
    struct Watch;

    void read();
    void update();
    void readEvents();

    std::unique_ptr<DesktopLayout> desktop_; ///< null where none tells
    std::unique_ptr<Watch> watch_;           ///< null without a server
    std::shared_ptr<const KeyboardLayoutData> current_;
    std::function<void()> handler_;
};

} // namespace Platform

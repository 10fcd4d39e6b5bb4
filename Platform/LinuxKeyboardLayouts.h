#pragma once

#include "Platform/KeyboardLayout.h"

namespace Platform
{

/// The layout of the X server, with changes as they come, or else the one of the system's keyboard settings.
class LinuxKeyboardLayouts : public KeyboardLayouts
{
public:
    LinuxKeyboardLayouts();
    ~LinuxKeyboardLayouts() override;

    std::shared_ptr<const KeyboardLayoutData> current() override;
    void setChangeHandler(std::function<void()> handler) override;

private:
    struct Server;
    std::unique_ptr<Server> server_; ///< null without one
};

} // namespace Platform

#pragma once

#include "Platform/Machine.h"

namespace Platform
{

/// The machine that the program runs on. Needs a QCoreApplication, whose event loop is the main loop.
class LinuxMachine : public Machine
{
public:
    LinuxMachine();
    ~LinuxMachine() override;

    Clock &clock() override;
    MainLoop &mainLoop() override;
    HIDSystem &hid() override;
    Driver &driver() override;
    RunningApplications &applications() override;
    Threads &threads() override;
    Desktop &desktop() override;
    KeyboardLayouts &keyboardLayouts() override;
    Session &session() override;
    Launcher &launcher() override;
    Sounds &sounds() override;
    ScriptComponent &scripts() override;

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

} // namespace Platform

#pragma once

#include "Platform/MainLoop.h"
#include "Platform/ScriptComponent.h"

#include <QObject>

namespace Platform
{

/// A script that still runs when the machine ends is ended with it, and so is all that it has started. If any
/// of that has had a window for a second, only the script itself ends: users may work there.
class LinuxScripts : public ScriptComponent
{
public:
    explicit LinuxScripts(MainLoop &loop) : loop_(loop) {}
    ~LinuxScripts() override { LinuxScripts::endAll(); }

    void run(const Script &script, std::function<void(const Outcome &)> finished) override;
    void endAll() override;

private:
    MainLoop &loop_;
    QObject runs_; ///< their parent
};

} // namespace Platform

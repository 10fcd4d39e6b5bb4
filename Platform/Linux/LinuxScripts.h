#pragma once

#include "Platform/MainLoop.h"
#include "Platform/ScriptComponent.h"

#include <QObject>

namespace Platform
{

/// Scripts that still run when the machine ends are ended with it, and so are the commands that they wait
/// for. Programs with windows go on: users may work in them.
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

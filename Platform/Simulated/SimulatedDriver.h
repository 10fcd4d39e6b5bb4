#pragma once

#include "Platform/Driver.h"
#include "Platform/Machine.h"

namespace Platform
{

/// Works, unless a test says otherwise, and runs nothing. The public members are what the program is told.
class SimulatedDriver : public Driver
{
public:
    State present;
    Answer answer = Answer::Submitted;
    bool hasRequests = true;

    State state(bool) override { return present; }
    void request(Handler handler) override
    {
        Machine::current().mainLoop().callLater([handler, told = answer] { handler(told, {}); });
    }
    bool canRequest() const override { return hasRequests; }
    QString command() const override { return "sudo /bin/GantrixDriverTool"; }
};

} // namespace Platform

#include "Programming/Wiring/Pass.h"

#include "Platform/Log.h"
#include "Programming/Page/ElementPage.h"

constinit Pass Pass::current;

void Pass::settle()
{
    begin();
    for (int sweeps = 0; !unsettledPages_.empty(); ++sweeps) {
        if (sweeps == mostSweeps)
            Platform::logLine("a settling was ended: its pages kept asking for sweeps");
        for (const auto &each : std::exchange(unsettledPages_, {}))
            if (const auto page = each.lock())
                sweeps < mostSweeps ? page->settle() : page->forgetSettling();
    }
    for (const auto &call : std::exchange(callsWhenSettled_, {}))
        call();
}

#include "Programming/Wiring/Pass.h"

#include "Platform/Log.h"
#include "Programming/Page/ElementPage.h"

constinit Pass Pass::current;

void Pass::settle()
{
    begin();
    for (int sweeps = 0; mustSettle(); ++sweeps) {
        if (sweeps == mostSweeps) {
            Platform::logLine("a settling was ended: its pages kept asking for sweeps");
            callsWhenSettled_.clear();
        }
        const bool hasSettled = unsettledPages_.empty();
        for (const auto &each : std::exchange(unsettledPages_, {}))
            if (const auto page = each.lock())
                sweeps < mostSweeps ? page->settle() : page->forgetSettling();
        if (hasSettled)
            for (const auto &call : std::exchange(callsWhenSettled_, {}))
                call();
    }
}

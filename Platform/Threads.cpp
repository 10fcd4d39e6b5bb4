#include "Platform/Threads.h"

#include "Platform/Machine.h"

#include <limits>

namespace Platform
{

void Threads::read(const QString &name, std::function<Call()> read)
{
    start(name, [this, read = std::move(read)] {
        Call call;
        callOutside([&] { call = read(); });
        Machine::current().mainLoop().callLater(std::move(call));
    });
}

void Signal::raise() { Machine::current().threads().raise(*this); }

bool Signal::wait(double seconds) { return Machine::current().threads().wait(*this, seconds); }

bool Signal::wait() { return wait(std::numeric_limits<double>::infinity()); }

} // namespace Platform

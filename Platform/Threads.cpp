#include "Platform/Threads.h"

#include "Platform/Machine.h"

#include <limits>

namespace Platform
{

void Threads::read(const QString &name, std::function<Call()> read)
{
    start(name, [read = std::move(read)] { Machine::current().mainLoop().callLater(read()); });
}

void Signal::raise() { Machine::current().threads().raise(*this); }

bool Signal::wait(double seconds) { return Machine::current().threads().wait(*this, seconds); }

bool Signal::wait() { return wait(std::numeric_limits<double>::infinity()); }

} // namespace Platform

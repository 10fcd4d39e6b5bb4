#include "Platform/Threads.h"

#include "Platform/Machine.h"

#include <limits>

namespace Platform
{

void Signal::raise() { Machine::current().threads().raise(*this); }

bool Signal::wait(double seconds) { return Machine::current().threads().wait(*this, seconds); }

bool Signal::wait() { return wait(std::numeric_limits<double>::infinity()); }

} // namespace Platform

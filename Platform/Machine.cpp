#include "Platform/Machine.h"

#include <atomic>

namespace Platform
{

namespace
{
std::atomic<Machine *> newest = nullptr;
}

Machine::Machine() : outer_(newest.exchange(this)) {}

Machine::~Machine() { newest = outer_; }

Machine &Machine::current()
{
    Q_ASSERT(newest);
    return *newest;
}

Machine *Machine::existing() { return newest; }

} // namespace Platform

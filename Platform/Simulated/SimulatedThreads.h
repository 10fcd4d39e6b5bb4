#pragma once

#include "Platform/Simulated/SimulatedClock.h"
#include "Platform/Threads.h"

#include <memory>
#include <vector>

namespace Platform
{

/// Threads of which one runs at a time, and only while the main thread lets it. They go on in the order in
/// which they were started, so that the same steps always give the same results.
class SimulatedThreads : public Threads
{
public:
    explicit SimulatedThreads(SimulatedClock &clock) : clock_(clock) {}

    void start(const QString &name, std::function<void()> body) override;
    void raise(Signal &signal) override { isRaised(signal) = true; }
    /// On the main thread this only lets time pass.
    bool wait(Signal &signal, double seconds) override;

    /// Lets the first thread that need not wait any longer run until its next wait. Answers whether there was
    /// one.
    bool runFirst();
    /// The moment at which a thread has waited long enough, as the clock counts.
    qint64 nextEnd() const;

private:
    struct Thread;

    SimulatedClock &clock_;
    std::vector<std::shared_ptr<Thread>> threads_;
};

} // namespace Platform

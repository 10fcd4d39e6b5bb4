#pragma once

#include <QString>

#include <atomic>
#include <functional>

namespace Platform
{

/// What a thread waits for. Raised before anyone waits, it ends the next wait at once.
class Signal
{
public:
    void raise();
    /// Lets the calling thread wait until the signal is raised or the time is over; answers whether it was
    /// raised.
    bool wait(double seconds);
    bool wait();

private:
    friend class Threads;
    std::atomic<bool> isRaised_ = false;
};

/// The threads beside the main one. They live as long as the machine: when that ends, each stays in its next
/// wait for ever, so that none meets a world that is being taken down.
class Threads
{
public:
    virtual ~Threads() = default;

    virtual void start(const QString &name, std::function<void()> body) = 0;
    /// Makes a call that may last for ever, such as one that waits for hardware. The machine doesn't wait for
    /// its end, so it may use nothing that ends with the machine.
    virtual void callOutside(const std::function<void()> &call) { call(); }

    using Call = std::function<void()>;
    /// Reads files in a thread of its own, and then calls what that answers on the main thread. On a network
    /// share that hangs this can take for ever: the machine doesn't wait for it when it ends.
    void read(const QString &name, std::function<Call()> read);

    /// For `Signal`, which is what others call.
    virtual void raise(Signal &signal) = 0;
    virtual bool wait(Signal &signal, double seconds) = 0;

protected:
    static std::atomic<bool> &isRaised(Signal &signal) { return signal.isRaised_; }
};

} // namespace Platform

#pragma once

#include "Platform/Threads.h"

#include <memory>

namespace Platform
{

class LinuxThreads : public Threads
{
public:
    LinuxThreads();
    /// Returns when every thread has come to its last wait, or is outside.
    ~LinuxThreads() override;

    void start(const QString &name, std::function<void()> body) override;
    void callOutside(const std::function<void()> &call) override;
    void raise(Signal &signal) override;
    bool wait(Signal &signal, double seconds) override;

private:
    struct State;
    std::shared_ptr<State> state_; ///< shared with the threads, which outlive the machine
};

} // namespace Platform

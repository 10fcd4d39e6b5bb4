#include "Platform/Linux/LinuxThreads.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include <pthread.h>

namespace Platform
{

struct LinuxThreads::State {
    std::mutex mutex;
    std::condition_variable changed;
    int threads = 0;
    int outside = 0; ///< threads not to wait for
    bool hasEnded = false;

    void count(int change)
    {
        const std::lock_guard lock(mutex);
        threads += change;
        changed.notify_all();
    }

    void goOutside()
    {
        const std::lock_guard lock(mutex);
        --threads;
        ++outside;
        changed.notify_all();
    }

    void comeBackFromOutside()
    {
        std::unique_lock lock(mutex);
        --outside;
        changed.notify_all();
        changed.wait(lock, [this] { return !hasEnded; });
        ++threads;
    }
};

namespace
{
thread_local bool isOurThread = false;

constexpr std::chrono::milliseconds longestOutside{250}; ///< after the end

void setName(const QString &name)
{
    constexpr int longestName = 15;
    ::pthread_setname_np(::pthread_self(), name.left(longestName).toUtf8().constData());
}
} // namespace

LinuxThreads::LinuxThreads() : state_(std::make_shared<State>()) {}

LinuxThreads::~LinuxThreads()
{
    std::unique_lock lock(state_->mutex);
    state_->hasEnded = true;
    state_->changed.notify_all();
    state_->changed.wait(lock, [this] { return state_->threads == 0; });
    state_->changed.wait_for(lock, longestOutside, [this] { return state_->outside == 0; });
}

void LinuxThreads::start(const QString &name, std::function<void()> body)
{
    state_->count(1);
    std::thread([state = state_, name, body = std::move(body)] {
        setName(name);
        isOurThread = true;
        body();
        state->count(-1);
    }).detach();
}

void LinuxThreads::callOutside(const std::function<void()> &call)
{
    if (!isOurThread)
        return call();
    const auto state = state_;
    state->goOutside();
    call();
    state->comeBackFromOutside();
}

void LinuxThreads::raise(Signal &signal)
{
    {
        const std::lock_guard lock(state_->mutex);
        isRaised(signal) = true;
    }
    state_->changed.notify_all(); // with the lock, the woken thread would only wait again
}

bool LinuxThreads::wait(Signal &signal, double seconds)
{
    constexpr double longest = 1e9; // what a clock can add
    const auto end = std::chrono::steady_clock::now() +
                     std::chrono::nanoseconds(qint64(std::clamp(seconds, 0.0, longest) * 1e9));
    const auto state = state_;
    std::unique_lock lock(state->mutex);
    state->changed.wait_until(lock, end,
                              [&] { return (state->hasEnded && isOurThread) || isRaised(signal); });
    if (state->hasEnded && isOurThread) {
        --state->threads;
        state->changed.notify_all();
        state->changed.wait(lock, [] { return false; });
    }
    return isRaised(signal).exchange(false);
}

} // namespace Platform

#include "Platform/Simulated/SimulatedThreads.h"

#include <algorithm>
#include <semaphore>
#include <thread>

namespace Platform
{

struct SimulatedThreads::Thread {
    std::binary_semaphore mayRun{0};
    std::binary_semaphore waits{0};
    Signal *signal = nullptr;
    qint64 end = 0; ///< of the wait
    bool hasEnded = false;

    static thread_local Thread *current;
};

thread_local SimulatedThreads::Thread *SimulatedThreads::Thread::current = nullptr;

void SimulatedThreads::start(const QString &, std::function<void()> body)
{
    const auto thread = std::make_shared<Thread>();
    threads_.push_back(thread);
    std::thread([thread, body = std::move(body)] {
        Thread::current = thread.get();
        thread->mayRun.acquire();
        body();
        thread->hasEnded = true;
        thread->waits.release();
    }).detach();
}

bool SimulatedThreads::wait(Signal &signal, double seconds)
{
    Thread *thread = Thread::current;
    if (!thread) {
        for (const qint64 end = clock_.after(seconds); !isRaised(signal) && clock_.elapsed() < end;)
            if (!runFirst())
                clock_.moveTo(std::min(end, nextEnd()));
    } else if (!isRaised(signal)) {
        thread->signal = &signal;
        thread->end = clock_.after(seconds);
        thread->waits.release();
        thread->mayRun.acquire();
    }
    return isRaised(signal).exchange(false);
}

bool SimulatedThreads::runFirst()
{
    const auto first = std::ranges::find_if(threads_, [this](const auto &thread) {
        return thread->end <= clock_.elapsed() || (thread->signal && isRaised(*thread->signal));
    });
    if (first == threads_.end())
        return false;
    const auto thread = *first;
    thread->mayRun.release();
    thread->waits.acquire();
    if (thread->hasEnded)
        std::erase(threads_, thread);
    return true;
}

qint64 SimulatedThreads::nextEnd() const
{
    qint64 next = SimulatedClock::never;
    for (const auto &thread : threads_)
        next = std::min(next, thread->end);
    return next;
}

} // namespace Platform

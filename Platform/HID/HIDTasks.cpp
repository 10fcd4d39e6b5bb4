#include "Platform/HID/HIDTasks.h"

#include "Platform/Machine.h"

#include <deque>
#include <mutex>

namespace Platform
{

struct HIDTasks::Waiting {
    std::mutex mutex;
    std::deque<std::pair<quint32, Task>> tasks;
    bool hasThread = false;

    /// Null when nothing is left, and then the thread must end.
    Task takeFirst()
    {
        const std::lock_guard lock(mutex);
        hasThread = !tasks.empty();
        if (tasks.empty())
            return nullptr;
        Task first = std::move(tasks.front().second);
        tasks.pop_front();
        return first;
    }
};

HIDTasks::HIDTasks() : waiting_(std::make_shared<Waiting>()) {}

void HIDTasks::add(quint32 light, Task task)
{
    const std::lock_guard lock(waiting_->mutex);
    if (light)
        std::erase_if(waiting_->tasks, [light](const auto &other) { return other.first == light; });
    waiting_->tasks.emplace_back(light, std::move(task));
    if (std::exchange(waiting_->hasThread, true))
        return;
    Machine::current().threads().start("HID Device", [waiting = waiting_] {
        while (const Task first = waiting->takeFirst())
            first();
    });
}

void HIDTasks::finish(double secondsAtMost)
{
    const auto isDone = std::make_shared<Signal>();
    add([isDone] { isDone->raise(); });
    isDone->wait(secondsAtMost);
}

} // namespace Platform

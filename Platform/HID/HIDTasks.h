#pragma once

#include <QtGlobal>

#include <functional>
#include <memory>

namespace Platform
{

/// What is done with one device and may take it long: one after the other, on a thread of its own, which
/// lives while there is something to do. Nobody waits for it.
class HIDTasks
{
public:
    using Task = std::function<void()>;

    HIDTasks();
    void add(Task task) { add(0, std::move(task)); }
    /// Sets a light. Of the tasks that wait for the same one, only the last counts.
    void add(quint32 light, Task task);
    /// For the end of a program, which drops what still waits: returns when all is done, or after that time.
    void finish(double secondsAtMost);

private:
    struct Waiting;
    const std::shared_ptr<Waiting> waiting_; ///< shared with the thread
};

} // namespace Platform

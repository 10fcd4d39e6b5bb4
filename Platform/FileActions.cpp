#include "Platform/FileActions.h"

#include "Platform/Log.h"
#include "Platform/Machine.h"
#include "Platform/Timer.h"

#include <list>

namespace Platform
{

namespace
{

constexpr int mostWaiting = 64; ///< of all owners
constexpr double longestWait = 60;

int waiting = 0;

struct Action {
    explicit Action(std::function<Threads::Call()> lookFirst) : look(std::move(lookFirst)) { ++waiting; }
    ~Action() { --waiting; }
    Action(const Action &) = delete;
    Action &operator=(const Action &) = delete;

    std::function<Threads::Call()> look;
    Timer end;
};

} // namespace

struct FileActions::Queue : std::enable_shared_from_this<Queue> {
    std::list<Action> actions;
    bool isLooking = false;
    bool isDropped = false; ///< the action that is being looked for

    void add(std::function<Threads::Call()> look)
    {
        actions.emplace_back(std::move(look))
            .end.startOnce(
                now() + longestWait, [this] { dropFirst(); }, WhileModal::Fire);
        lookForFirst();
    }

    void lookForFirst()
    {
        if (isLooking || actions.empty())
            return;
        isLooking = true;
        Machine::current().threads().read("Files", [look = actions.front().look, self = weak_from_this()] {
            return [self, action = look()] {
                if (const auto queue = self.lock())
                    queue->finish(action);
            };
        });
    }

    void finish(const Threads::Call &action)
    {
        isLooking = false;
        if (!std::exchange(isDropped, false)) {
            actions.pop_front();
            action();
        }
        lookForFirst();
    }

    void dropFirst()
    {
        logLine("a file has not answered for a minute, and what was to be done with it is dropped");
        isDropped = true;
        actions.pop_front();
    }
};

void FileActions::add(std::function<Threads::Call()> look)
{
    if (waiting >= mostWaiting)
        return logLine("too many files have yet to answer, and what was to be done with one more is dropped");
    // The file of one that was dropped may never answer.
    if (!queue_ || queue_->actions.empty())
        queue_ = std::make_shared<Queue>();
    queue_->add(std::move(look));
}

} // namespace Platform

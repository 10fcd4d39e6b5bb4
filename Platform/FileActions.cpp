#include "Platform/FileActions.h"

#include "Platform/Log.h"
#include "Platform/Machine.h"
#include "Platform/Timer.h"

#include <algorithm>
#include <list>
#include <optional>
#include <vector>

namespace Platform
{

namespace
{

constexpr int mostWaiting = 64; ///< of all owners
constexpr double longestWait = 60;
/// One key may do several things, each with its own owner. They come in their order unless a file takes
/// longer.
constexpr double longestTurn = 0.05;

int waiting = 0;

struct Action {
    explicit Action(std::function<Threads::Call()> lookFirst) : look(std::move(lookFirst)) { ++waiting; }
    ~Action() { --waiting; }
    Action(const Action &) = delete;
    Action &operator=(const Action &) = delete;

    static inline quint64 lastNumber = 0;
    const quint64 number = ++lastNumber;
    std::function<Threads::Call()> look;
    std::optional<Threads::Call> answer;
    Timer turn; ///< while it runs, those after it wait
    Timer end;
};

} // namespace

struct FileActions::Queue : std::enable_shared_from_this<Queue> {
    static inline std::vector<Queue *> all;
    std::list<Action> actions;
    bool isLooking = false;
    bool isDropped = false; ///< the action that is being looked for

    Queue() { all.push_back(this); }
    ~Queue() { std::erase(all, this); }

    void add(std::function<Threads::Call()> look)
    {
        Action &action = actions.emplace_back(std::move(look));
        action.turn.startOnce(now() + longestTurn, performAnswered, WhileModal::Fire);
        action.end.startOnce(
            now() + longestWait, [this] { dropFirst(); }, WhileModal::Fire);
        lookForFirst();
    }

    void lookForFirst()
    {
        if (isLooking || actions.empty() || actions.front().answer)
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
        if (std::exchange(isDropped, false))
            return lookForFirst();
        actions.front().answer = action;
        performAnswered();
    }

    /// In the order in which they were added.
    static void performAnswered()
    {
        while (const auto queue = nextInTurn()) {
            const auto answer = queue->actions.front().answer;
            if (!answer)
                return;
            queue->actions.pop_front();
            (*answer)();
            queue->lookForFirst();
        }
    }

    static std::shared_ptr<Queue> nextInTurn()
    {
        Queue *next = nullptr;
        for (Queue *each : all) {
            if (each->actions.empty())
                continue;
            const Action &first = each->actions.front();
            if ((first.answer || first.turn.isValid()) &&
                (!next || first.number < next->actions.front().number))
                next = each;
        }
        return next ? next->shared_from_this() : nullptr;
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
    if (waiting >= mostWaiting) {
        logLine("too many files have yet to answer, and what was to be done with one more is dropped");
        // Who presses a key again and again whose file hangs still has all others.
        const auto longest =
            std::ranges::max_element(Queue::all, {}, [](const Queue *each) { return each->actions.size(); });
        if (*longest == queue_.get() || (*longest)->actions.size() < 2)
            return;
        (*longest)->actions.pop_back();
    }
    // The file of one that was dropped may never answer.
    if (!queue_ || queue_->actions.empty())
        queue_ = std::make_shared<Queue>();
    queue_->add(std::move(look));
}

} // namespace Platform

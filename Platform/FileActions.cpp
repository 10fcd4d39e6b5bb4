#include "Platform/FileActions.h"

#include "Platform/Log.h"
#include "Platform/Machine.h"
#include "Platform/Timer.h"

#include <algorithm>

namespace Platform
{

struct FileActions::Action {
    static inline std::vector<Action *> all; ///< in the order in which they were added

    Action() { all.push_back(this); }
    ~Action() { std::erase(all, this); }

    bool isWaiting() const { return end.isValid(); }

    static void performAnswered()
    {
        while (true) {
            const auto next = std::ranges::find_if(all, [](const Action *each) {
                return each->isWaiting() && (each->answer || each->turn.isValid());
            });
            if (next == all.end() || !(*next)->answer)
                return;
            (*next)->end.invalidate();
            const Threads::Call answer = (*next)->answer; // which may end its owner
            answer();
        }
    }

    Threads::Call answer;
    Timer turn; ///< while it runs, those after it wait
    Timer end;
};

void FileActions::add(std::function<Threads::Call()> look)
{
    constexpr size_t mostWaiting = 8;
    constexpr double longestTurn = 0.05, longestWait = 60;

    // One that was dropped still counts until its file answers, or their threads would fill the machine.
    std::erase_if(actions_, [](const auto &each) { return each->answer && !each->isWaiting(); });
    if (actions_.size() == mostWaiting)
        return logLine("too many files have yet to answer, and what was to be done with one more is dropped");
    const auto &added = actions_.emplace_back(std::make_shared<Action>());
    added->turn.startOnce(now() + longestTurn, Action::performAnswered, WhileModal::Fire);
    added->end.startOnce(
        now() + longestWait,
        [] { logLine("a file has not answered for a minute, and what was to be done with it is dropped"); },
        WhileModal::Fire);
    // The thread may be the last to let go of what it holds, and timers belong to the main one.
    Machine::current().threads().read("Files", [look = std::move(look), waiting = std::weak_ptr(added)] {
        return [waiting, answer = look()] {
            if (const auto action = waiting.lock()) {
                action->answer = answer;
                Action::performAnswered();
            }
        };
    });
}

} // namespace Platform

#include "Platform/MainLoop.h"

#include "Platform/TimerQueue.h"

#include <utility>

namespace Platform
{

MainLoop::MainLoop(Clock &clock) : timers_(std::make_unique<TimerQueue>(clock, *this)) {}

MainLoop::~MainLoop() = default;

void MainLoop::callAfterTurn(std::function<void()> call) { afterTurn_.push_back(std::move(call)); }

void MainLoop::endTurn()
{
    while (!afterTurn_.empty()) {
        for (const auto &call : std::exchange(afterTurn_, {}))
            call();
    }
    ++turn_;
}

void MainLoop::beginModal()
{
    if (++modalDepth_ == 1)
        timers_->setModal(true);
}

void MainLoop::endModal()
{
    if (modalDepth_ > 0 && --modalDepth_ == 0)
        timers_->setModal(false);
}

} // namespace Platform

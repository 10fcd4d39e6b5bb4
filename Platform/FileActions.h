#pragma once

#include "Platform/Threads.h"

namespace Platform
{

/// What one owner does with files that are not our own, one after the other. Such a file can take its time:
/// its disk had stood still, or lies behind a network that hangs. Nobody waits for it, and its action follows
/// as soon as it answers. One that has waited for a minute is dropped, as is one of too many. Those of
/// several owners come in their order too, unless a file needs more than a moment.
///
/// When the owner goes, its actions go with it.
class FileActions
{
public:
    /// As in `Threads::read`: the function looks at the files, and what it answers is done on the main
    /// thread.
    void add(std::function<Threads::Call()> look);

private:
    struct Queue;
    std::shared_ptr<Queue> queue_;
};

} // namespace Platform

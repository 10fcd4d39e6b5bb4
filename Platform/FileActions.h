#pragma once

#include "Platform/Threads.h"

#include <memory>
#include <vector>

namespace Platform
{

/// What one owner does with files that are not our own. Such a file can take its time: its disk had stood
/// still, or lies behind a network that hangs. Nobody waits for it.
///
/// One key may do several things, each with its own owner: the actions of all come in their order. One whose
/// file takes longer than a moment comes when that answers, and after a minute not at all.
///
/// When the owner goes, its actions go with it.
class FileActions
{
public:
    /// As in `Threads::read`: the function looks at the files, and what it answers is done on the main
    /// thread. One too many is dropped.
    void add(std::function<Threads::Call()> look);

private:
    struct Action;
    std::vector<std::shared_ptr<Action>> actions_;
};

} // namespace Platform

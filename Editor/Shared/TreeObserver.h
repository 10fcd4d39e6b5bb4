#pragma once

#include "Kit/Deferred.h"
#include "Platform/Notifications.h"

/// Calls back once after a turn in which items came or went, or something changed that lists and panes show
/// of them: titles, states, conditions, the user's settings, the look.
class TreeObserver
{
public:
    explicit TreeObserver(std::function<void()> refresh);

private:
    OnceAfterTurn refresh_;
    Platform::Observations observations_;
};

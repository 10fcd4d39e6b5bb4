#pragma once

#include "Platform/Notifications.h"

#include <QObject>

/// Calls back once after a turn in which items came or went, or something changed that lists and panes show
/// of them: titles, states, conditions, the user's settings, the look.
class TreeObserver : public QObject
{
public:
    explicit TreeObserver(std::function<void()> refresh);

private:
    void schedule();

    std::function<void()> refresh_;
    bool isDue_ = false;
    Platform::Observations observations_;
};

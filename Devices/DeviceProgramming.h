#pragma once

/// What devices need of the programming, which stands on them and which they therefore can't know.
class DeviceProgramming
{
public:
    virtual ~DeviceProgramming() = default;

    /// The user's programming; null while the program has none.
    static inline DeviceProgramming *current = nullptr;

    /// An event has reached all its handlers: lets what it changed travel through the blocks.
    virtual void eventWasHandled() = 0;
};

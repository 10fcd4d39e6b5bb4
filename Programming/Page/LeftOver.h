#pragma once

class InputConnection;

/// How much of what an input carries is left over from devices that are away: by their Toggles and latches.
enum class LeftOver {
    None,
    Part, ///< somebody who is there has a part in it
    All   ///< nobody is there who has caused it or could end it
};
/// A block that repeats asks, since nobody could stop it. `wasOn` tells that the input was ON when the
/// devices went. Else it is an event that has just turned it ON.
LeftOver leftOver(const InputConnection &input, bool wasOn);

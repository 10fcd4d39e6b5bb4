#pragma once

#include <QtGlobal>

#include <functional>
#include <optional>

class ActionElement;
class InputConnection;

/// What a block would put out, or nothing where it stays as it is.
using OtherOutput = std::function<std::optional<qint32>(const ActionElement &)>;

/// What the input would carry then, and all else stood as it does. Nothing where no such block feeds it.
///
/// Other blocks don't notice: copies of those between are asked.
std::optional<qint32> valueWith(const InputConnection &input, const OtherOutput &otherOutput);
/// The same if all keys that feed it were up. Nothing when none of them is down.
std::optional<qint32> valueWithKeysUp(const InputConnection &input);

/// How much of what an input carries is left over from devices that are away: by their Toggles and latches.
enum class LeftOver {
    None,
    Part, ///< somebody who is there has a part in it
    All   ///< nobody is there who has caused it or could end it
};
/// `wasOn` tells that the input was ON when the devices went. Else it is an event that has just turned it ON.
LeftOver leftOver(const InputConnection &input, bool wasOn);

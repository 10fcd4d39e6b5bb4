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

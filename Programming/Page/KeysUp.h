#pragma once

#include <QtGlobal>

#include <optional>

class InputConnection;

/// What the input would carry if all keys that feed it were up and all else stood as it does. Nothing when
/// none of them is down.
///
/// Other blocks don't notice: copies of those between are asked.
std::optional<qint32> valueWithKeysUp(const InputConnection &input);

#pragma once

#include <QtGlobal>

#include <optional>

class InputConnection;

/// Which keys are taken to be up: those that nobody can hear, as on a page that rests or while their device
/// is away, or all that feed the input.
enum class KeysUp { Unheard, All };

/// What the input would carry if those keys were up and all else stood as it does. Nothing when none of them
/// is down.
///
/// Other blocks don't notice: copies of those between are asked.
std::optional<qint32> valueWithKeysUp(const InputConnection &input, KeysUp keys);

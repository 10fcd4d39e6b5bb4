#pragma once

#include <QtGlobal>

/// The modifier keys that are held: one bit for each key, and one for each kind, set while a key of that kind
/// is.
using ModifierFlags = quint64;

/// The key's own bit, or 0 when it is no modifier key.
ModifierFlags flagOfModifierKey(quint16 virtualKeyCode);

/// What the flags are once the key was pressed or released.
ModifierFlags flagsAfterKey(ModifierFlags flags, quint16 virtualKeyCode, bool isPress);

#pragma once

#include "Platform/KeyboardLayout.h"

#include <xkbcommon/xkbcommon.h>

namespace Platform
{

/// A keyboard's map in the terms that the X server and xkbcommon share: keys are Linux codes and 8, modifiers
/// the eight real ones.
struct XkbKeymap {
    enum Modifier : quint32 { Shift = 1, Lock = 2 };

    QString name;
    std::function<xkb_keysym_t(quint32 key, quint32 modifiers)> symbol;
    /// The modifiers that a key sets.
    std::function<quint32(quint32 key)> modifiersOfKey;
};

KeyboardLayoutData layoutOfKeymap(const XkbKeymap &keymap);

/// The layout that the system's settings or the environment name. Null when there is no such layout.
std::shared_ptr<const KeyboardLayoutData> layoutOfSystem();

} // namespace Platform

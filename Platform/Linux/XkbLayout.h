#pragma once

#include "Platform/KeyboardLayout.h"

#include <optional>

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

/// What a dead key and the next one type together, by their symbols. Empty where they don't.
QString composedText(xkb_keysym_t deadKey, xkb_keysym_t next);

/// The names by which xkbcommon knows a layout, such as "de" and "nodeadkeys", and the user's options.
struct XkbNames {
    QByteArray layout;
    QByteArray variant;
    QByteArray options;

    bool operator==(const XkbNames &) const = default;
    /// Those of a layout that is described as "German (no dead keys)".
    static std::optional<XkbNames> ofDescription(const QString &description);
};

/// Null when there is no such layout.
std::shared_ptr<const KeyboardLayoutData> layoutWithNames(const XkbNames &names);

/// Null when the text is none.
std::shared_ptr<xkb_keymap> keymapOfText(const QByteArray &text);
QStringList layoutNames(xkb_keymap *keymap);
/// One of several layouts that share a map. A key that it doesn't define may type what it does in the first.
std::shared_ptr<const KeyboardLayoutData> layoutAtPlace(xkb_keymap *keymap, quint32 place);

/// The layout that the system's settings or the environment name.
std::shared_ptr<const KeyboardLayoutData> layoutOfSystem();

} // namespace Platform

#pragma once

#include <QString>

#include <array>
#include <functional>
#include <memory>
#include <vector>

namespace Platform
{

/// What the keys of a keyboard type.
struct KeyboardLayoutData {
    /// Bits of a modifier byte.
    enum Modifier : quint8 { Command = 0x01, Shift = 0x02, CapsLock = 0x04, Option = 0x08, Control = 0x10 };
    static constexpr int modifierBytes = 0x20;
    static constexpr int keyCodes = 0x80;

    /// What a dead key makes of the key that follows it.
    struct Composition {
        int state;
        QString text;

        bool operator==(const Composition &) const = default;
    };

    struct Key {
        bool isOnKeypad = false;
        QString text;         ///< empty when it types nothing by itself
        int deadKeyState = 0; ///< the state that a dead key enters, from 1
        std::vector<Composition> compositions;

        bool operator==(const Key &) const = default;
    };
    using KeyTable = std::array<Key, keyCodes>; ///< by virtual key code

    QString name;
    std::array<quint8, modifierBytes> tableOfModifiers{};
    std::vector<KeyTable> tables;
    std::vector<QString> terminators; ///< what a dead key types alone, the first for state 1
    quint16 optionKey = 0x3A;         ///< the key that gives the tables of the option bit
    quint16 shiftKey = 0x38;          ///< the same for Shift
    /// The tables show an ANSI keyboard; on a JIS keyboard the system takes some characters from other keys.
    bool showsANSIKeyboard = false;

    bool operator==(const KeyboardLayoutData &) const = default;
};

/// The layout that the user has chosen. Lives on the main thread.
class KeyboardLayouts
{
public:
    virtual ~KeyboardLayouts() = default;

    /// Null when the machine has none.
    virtual std::shared_ptr<const KeyboardLayoutData> current() = 0;
    /// Called on the main loop after another layout was chosen.
    virtual void setChangeHandler(std::function<void()> handler) = 0;
};

} // namespace Platform

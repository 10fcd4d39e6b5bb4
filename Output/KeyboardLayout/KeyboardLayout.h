#pragma once

#include "Platform/KeyboardLayout.h"

#include <QByteArray>
#include <QList>

#include <atomic>

/// A keyboard layout read backwards: which keystrokes type a text. Never changes, so any thread may ask it.
class KeyboardLayout
{
public:
    explicit KeyboardLayout(std::shared_ptr<const Platform::KeyboardLayoutData> data,
                            bool isForJISKeyboard = false);

    /// The virtual key code of a USB keyboard usage, or `noKey`.
    static quint16 virtualKeyCode(quint8 usage);
    static constexpr quint16 noKey = 0x100;
    /// What a record holds to press the key with that usage: its virtual key code, or the usage where it has
    /// no code, or shares it with another key as F13 does with Print Screen. `noKey` for usages that are no
    /// keys.
    static quint16 keyOfRecords(quint8 usage);

    /// For each character, or group of characters that one key types, the task records that type it as it is
    /// written, however Caps Lock stands. What the layout can't type has none.
    QList<QByteArray> characterTaskDataFromString(const QString &text, bool isCapsLockOn = false) const;
    /// The records of what stands at the index, which moves on behind it.
    QByteArray nextCharacterTaskData(QStringView text, qsizetype &index, bool isCapsLockOn) const;

    /// What a key types, or what a dead key types alone, with the modifier byte in bits 8 to 15 of the
    /// modifiers.
    QString stringForRawKeyCode(quint64 usage, quint64 modifiers) const;
    /// Whether the key types a letter, sign or blank, and begins none, be it with Shift or AltGr.
    bool isLetter(quint8 usage) const;

    /// The virtual key code of the key that makes others type their third characters.
    quint16 optionKey() const { return data_->optionKey; }

    QString layoutDescription() const;

private:
    struct Keystroke {
        quint8 modifiers = 0;
        quint8 keyCode = 0;
    };
    /// What types one character: a keystroke, or a dead key and a keystroke.
    struct KeystrokePair {
        quint8 count = 0;
        std::array<Keystroke, 2> keystrokes;
    };
    struct Sequence {
        QString text;
        KeystrokePair pair;
    };

    /// What types the characters while Caps Lock stands one way.
    struct Table {
        std::vector<KeystrokePair> pairs = std::vector<KeystrokePair>(0x10000); ///< by UTF-16 unit
        std::vector<Sequence> sequences = {};                                   ///< texts of several units

        void add(const QString &text, const KeystrokePair &pair);
        void rearrangeSpecialJISCharacters();
    };

    Table makeTable(quint8 lock) const;
    template <class Visit>
    void forEachTypingKey(quint8 lock, Visit visit) const;
    QByteArray recordsOf(const KeystrokePair &pair, bool isFirstOfText) const;
    void tellOfMissingCharacter() const;

    std::shared_ptr<const Platform::KeyboardLayoutData> data_;
    Table table_;
    Table tableWithCapsLock_;
    mutable std::atomic<bool> hasToldOfMissingCharacter_ = false;
};

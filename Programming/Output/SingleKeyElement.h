#pragma once

#include "Programming/Output/KeyboardKeysElement.h"
#include "Programming/Output/SingleKeyEvent.h"

/// Holds one key, with modifiers, while its input is ON, or strikes it once.
///
/// The key and its modifiers are kept as the lists of key events that the base class presses.
class SingleKeyElement : public KeyboardKeysElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// Takes the key from its press and its release; other arrays leave the block without one. Undoable.
    bool doChangeBaseKeyEventsToNumberArray(const QVariantList &numbers);
    /// Holds the modifier with the key, or no longer. Undoable.
    bool doChangeModifier(SingleKeyEvent modifier, bool isSet);
    QStringList settingsLines() const override;

protected:
    bool isTyping() const override { return false; }
    void buildCorvaneTasks(TaskLists &onTaskList, TaskLists &offTaskList) const override;

private:
    static const Setting settings[];

    enum Modifier { Control, Shift, Option, Command }; ///< in the order of their usages
    struct Chord {
        std::array<quint16, 4> modifiers{}; ///< the usages of their keys; 0 for those that are not held
        quint16 usagePage = 0;              ///< 0 without a key
        quint16 usage = 0;
        quint32 keyboard = CorvanePrefs::ANSI;
    };
    struct KeyLists {
        QVariantList presses;
        QVariantList releases;
    };
    Chord chord() const;
    static KeyLists keysOfChord(const Chord &chord);
    bool doChangeChordTo(const Chord &chord);

    template <Modifier modifier>
    QVariant hasModifier() const
    {
        return chord().modifiers[modifier] != 0;
    }
    template <Modifier modifier>
    bool changeModifier(const QVariant &value)
    {
        return changeModifierTo(modifier, value.toBool());
    }
    bool changeModifierTo(Modifier modifier, bool isSet);
    QVariant baseKeyUsagePage() const { return chord().usagePage; }
    QVariant baseKeyUsage() const { return chord().usage; }
    QVariant trueEventNumber() const;

    bool oneShot_ = false;
};

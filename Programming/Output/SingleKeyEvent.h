#pragma once

#include "Basics/CorvanePrefs.h"
#include "Output/Driver/VirtualDesktopTask.h"

/// One press or release of a key. Documents and drags hold it packed into a number.
class SingleKeyEvent
{
public:
    static constexpr quint16 keyboardPage = 7;
    static constexpr quint16 consumerPage = 12;
    /// The modifier keys: Control, Shift, Option and Command of the left hand, then those of the right.
    static constexpr quint16 firstModifier = 0xE0;
    static constexpr quint16 lastModifier = 0xE7;
    static constexpr quint16 rightOption = 0xE6;

    explicit SingleKeyEvent(quint32 number) : number_(number) {}
    /// Leaves out what is no number.
    static std::vector<SingleKeyEvent> eventsWithArray(const QVariantList &numbers);
    /// The keyboard is the kind that the key is on.
    static quint32 numberFromUsage(quint16 usage, quint16 usagePage, bool keyPressed, quint32 keyboard);

    quint32 numberRepresentation() const { return number_; }
    quint16 usage() const { return quint16(number_); }
    quint16 usagePage() const { return number_ & Consumer ? consumerPage : keyboardPage; }
    bool keyPressed() const { return number_ & Pressed; }
    CorvanePrefs::KeyboardLayout keyboardLayoutType() const;
    bool isModifier() const;
    /// Whether it is the right Alt key, and chooses characters with the present keyboard layout.
    bool isAltGr() const;
    /// Whether the key types a character with the present keyboard layout, and never begins one.
    bool isLetter() const;

    /// Nothing for keys that the virtual keyboard doesn't have.
    std::optional<KeyboardTask> task() const;

    /// What is written on a key of the keyboard page with the present keyboard layout; empty when nothing
    /// names it.
    static QString keySourceStringForUsage(quint32 usage, quint32 usagePage);
    /// The same of any key, with the name of its usage where nothing is written on it.
    static QString nameForUsage(quint32 usage, quint32 usagePage);
    /// The keys of the events for the user to read, each release only where the key wasn't pressed before.
    static QString keysText(const QVariantList &numbers);

private:
    enum Bit : quint32 { Pressed = 1 << 16, Consumer = 1 << 17, OnJIS = 1 << 18, OnISO = 1 << 19 };

    quint32 number_;
};

#pragma once

#include "Output/KeyboardLayout/KeyboardLayout.h"

#include "Platform/Notifications.h"

/// Posted after the user has chosen another keyboard layout.
extern const Platform::NotificationName KeyboardLayoutControllerKeyboardLayoutChanged;

/// Keeps the layout that the user has chosen. For the main thread, but for the layout itself.
class KeyboardLayoutController : public Platform::Object
{
public:
    static KeyboardLayoutController &sharedController();
    /// Null when the machine has no layout. From any thread.
    static std::shared_ptr<const KeyboardLayout> layout() { return sharedController().layout_.load(); }

    /// The virtual key code of a USB keyboard usage, or 0x100 when there is no such key. From any thread.
    static quint16 rawUSBKeyCodeToVirtualADBKeycode(quint8 usage)
    {
        return KeyboardLayout::virtualKeyCode(usage);
    }

    /// As `KeyboardLayout` answers; nothing when the machine has no layout.
    static QString stringForRawKeyCode(quint64 usage, quint64 modifiers);
    static QList<QByteArray> characterTaskDataFromString(const QString &text, bool isCapsLockOn = false);
    static QString layoutDescription();

    /// The layout, or the setting that says what keyboard it is for, has changed.
    void update();

    QString description() const override;

private:
    KeyboardLayoutController();
    void readLayout();

    std::atomic<std::shared_ptr<const KeyboardLayout>> layout_;
};

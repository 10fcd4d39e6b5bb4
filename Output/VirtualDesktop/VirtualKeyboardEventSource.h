#pragma once

#include "Output/Driver/HeldKeys.h"
#include "Output/Driver/VirtualDesktopTask.h"
#include "Output/VirtualDesktop/VirtualEventSource.h"

/// Presses and releases keys, and repeats the one that stays pressed.
class VirtualKeyboardEventSource : public VirtualModifierEventSource
{
public:
    /// The pause after each key event, for all keyboard sources.
    static void setKeystrokesDelay(quint64 milliseconds) { keystrokesDelay_ = milliseconds; }

    void performTask(const KeyboardTask &task, quint64 holder);
    void cancelAllActivity() override;

    /// The machine's uptime at which the pressed key repeats next.
    qint64 nextRepeat() const { return nextRepeat_; }
    void repeatIfDue();

private:
    static constexpr qint64 never = std::numeric_limits<qint64>::max();

    void changeKey(quint16 keyCode, bool isPress);
    void postKey(quint16 keyCode, bool isPress, bool isRepeat);
    void updateRepeat(quint16 keyCode, bool isPress);

    static inline quint64 keystrokesDelay_ = 0;
    HeldKeys held_{[this](quint16 keyCode, bool isDown) { changeKey(keyCode, isDown); }};
    quint16 lastKeyDown_ = 0;
    qint64 nextRepeat_ = never;
};

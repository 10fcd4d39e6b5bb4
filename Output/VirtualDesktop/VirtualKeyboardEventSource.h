#pragma once

#include "Output/Driver/VirtualDesktopTask.h"
#include "Output/VirtualDesktop/VirtualEventSource.h"

#include <bitset>

/// Presses and releases keys, and repeats the one that stays pressed.
class VirtualKeyboardEventSource : public VirtualModifierEventSource
{
public:
    /// The pause after each key event, for all keyboard sources.
    static void setKeystrokesDelay(quint64 milliseconds) { keystrokesDelay_ = milliseconds; }

    void performTask(const KeyboardTask &task);
    void cancelAllActivity() override;

    /// The machine's uptime at which the pressed key repeats next.
    qint64 nextRepeat() const { return nextRepeat_; }
    void repeatIfDue();

private:
    static constexpr qint64 never = std::numeric_limits<qint64>::max();

    void postKey(quint16 keyCode, bool isPress, bool isRepeat);
    void updateRepeat(const KeyboardTask &task);

    static inline quint64 keystrokesDelay_ = 0;
    std::bitset<0x10000> keystate_;
    quint16 lastKeyDown_ = 0;
    qint64 nextRepeat_ = never;
};

#include "Output/VirtualDesktop/VirtualKeyboardEventSource.h"

#include "Platform/Machine.h"

using namespace Platform;

namespace
{
constexpr double nanoseconds = 1e9;
}

void VirtualKeyboardEventSource::performTask(const KeyboardTask &task, quint64 holder)
{
    const bool isStroke = task.type == TaskType::Key && !flagOfModifierKey(task.value);
    held_.change(task.value, task.isPress(), holder, isStroke);
}

void VirtualKeyboardEventSource::cancelAllActivity() { held_.releaseAll(); }

void VirtualKeyboardEventSource::changeKey(quint16 keyCode, bool isPress)
{
    if (const double seconds = Machine::current().desktop().secondsUntilRoomForKeys(1); seconds > 0)
        Machine::current().clock().sleep(seconds);
    postKey(keyCode, isPress, false);
    updateRepeat(keyCode, isPress);
    if (keystrokesDelay_ > 0)
        Machine::current().clock().sleep(double(keystrokesDelay_) / 1000);
}

void VirtualKeyboardEventSource::postKey(quint16 keyCode, bool isPress, bool isRepeat)
{
    setModifierFlags(flagsAfterKey(modifierFlags(), keyCode, isPress));
    Machine::current().desktop().postKey(
        {.keyCode = keyCode, .isDown = isPress, .isRepeat = isRepeat, .flags = modifierFlags()});
}

/// Releasing any key, or pressing a modifier key, ends the repeat; another key takes it over.
void VirtualKeyboardEventSource::updateRepeat(quint16 keyCode, bool isPress)
{
    if (!isPress || flagOfModifierKey(keyCode)) {
        nextRepeat_ = never;
        return;
    }
    lastKeyDown_ = keyCode;
    const double delay = Machine::current().desktop().keyRepeat().delay;
    nextRepeat_ = Machine::current().clock().uptime() + qint64(delay * nanoseconds);
}

void VirtualKeyboardEventSource::repeatIfDue()
{
    const qint64 uptime = Machine::current().clock().uptime();
    if (uptime < nextRepeat_)
        return;
    postKey(lastKeyDown_, true, true);
    const double interval = Machine::current().desktop().keyRepeat().interval;
    nextRepeat_ = std::max(nextRepeat_ + qint64(interval * nanoseconds), uptime);
}

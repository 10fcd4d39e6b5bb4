#include "Output/VirtualDesktop/VirtualKeyboardEventSource.h"

#include "Platform/Machine.h"

using namespace Platform;

namespace
{
constexpr double nanoseconds = 1e9;
}

void VirtualKeyboardEventSource::performTask(const KeyboardTask &task)
{
    if (const double seconds = Machine::current().desktop().secondsUntilRoomForKeys(1); seconds > 0)
        Machine::current().clock().sleep(seconds);
    postKey(task.value, task.isPress(), false);
    updateRepeat(task);
    if (keystrokesDelay_ > 0)
        Machine::current().clock().sleep(double(keystrokesDelay_) / 1000);
}

void VirtualKeyboardEventSource::cancelAllActivity()
{
    for (size_t key = keystate_._Find_first(); key < keystate_.size(); key = keystate_._Find_next(key))
        performTask({.type = TaskType::Key, .value = quint16(key), .action = 1});
}

void VirtualKeyboardEventSource::postKey(quint16 keyCode, bool isPress, bool isRepeat)
{
    setModifierFlags(flagsAfterKey(modifierFlags(), keyCode, isPress));
    Machine::current().desktop().postKey(
        {.keyCode = keyCode, .isDown = isPress, .isRepeat = isRepeat, .flags = modifierFlags()});
    keystate_[keyCode] = isPress;
}

/// Releasing any key, or pressing a modifier key, ends the repeat; another key takes it over.
void VirtualKeyboardEventSource::updateRepeat(const KeyboardTask &task)
{
    if (!task.isPress() || flagOfModifierKey(task.value)) {
        nextRepeat_ = never;
        return;
    }
    lastKeyDown_ = task.value;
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

#include "Output/Driver/VirtualDesktopTask.h"

#include "Platform/TextFormat.h"

#include <algorithm>
#include <cmath>

using Platform::formatted;

TaskRecord::TaskRecord(QByteArrayView bytes)
{
    std::copy_n(bytes.begin(), std::min(size, bytes.size()), bytes_.begin());
}

std::optional<VirtualDesktopTask> taskFromRecord(const TaskRecord &record)
{
    const auto small = [&](size_t index) { return record.number<qint16>(index); };
    const auto large = [&](size_t index) { return record.number<qint32>(index); };

    switch (record.type()) {
    case TaskType::Key:
    case TaskType::ConsumerKey:
    case TaskType::Keystroke:
    case TaskType::JISKeystroke:
        return KeyboardTask{record.type(), quint16(small(1)), quint16(small(0))};
    case TaskType::RelativePointer:
        return RelativePointerTask{large(0), large(1)};
    case TaskType::AbsolutePointer:
        return AbsolutePointerTask{small(0), small(1), small(2), small(3), small(4), small(5)};
    case TaskType::Delay:
        return DelayTask{quint32(large(0))};
    case TaskType::ScrollWheel:
        return ScrollWheelTask{small(0), small(1), small(2)};
    case TaskType::MouseButton:
        return MouseButtonTask{quint16(small(0)), quint16(small(1))};
    case TaskType::KeystrokesDelay:
        return KeystrokesDelayTask{quint32(large(0))};
    case TaskType::WindowPointer:
        return WindowPointerTask{small(0), small(1), small(2)};
    case TaskType::None:
    case TaskType::Modifiers:
    case TaskType::LetGo:
        break;
    }
    return {};
}

namespace
{

using Record = std::optional<TaskRecord>;

Record recordOf(const KeyboardTask &task) { return TaskRecord(task.type, {task.action, task.value}); }
Record recordOf(const MouseButtonTask &task)
{
    return TaskRecord(TaskType::MouseButton, {task.action, task.button});
}
Record recordOf(const RelativePointerTask &task)
{
    return TaskRecord(TaskType::RelativePointer, {task.dx, task.dy});
}
Record recordOf(const AbsolutePointerTask &task)
{
    return TaskRecord(TaskType::AbsolutePointer,
                      {task.xLoc, task.yLoc, task.minXBound, task.maxXBound, task.minYBound, task.maxYBound});
}
Record recordOf(const WindowPointerTask &task)
{
    if (!task.windowName.isEmpty())
        return {};
    return TaskRecord(TaskType::WindowPointer, {task.xLoc, task.yLoc, task.corner});
}
Record recordOf(const RememberPointerTask &) { return {}; }
Record recordOf(const ReturnPointerTask &) { return {}; }
Record recordOf(const ScrollWheelTask &task)
{
    return TaskRecord(TaskType::ScrollWheel, {task.deltaAxis1, task.deltaAxis2, task.deltaAxis3});
}
Record recordOf(const DelayTask &task)
{
    return TaskRecord(TaskType::Delay, {quint32(task.delayInMilliseconds)});
}
Record recordOf(const KeystrokesDelayTask &task)
{
    return TaskRecord(TaskType::KeystrokesDelay, {quint32(task.delayInMilliseconds)});
}

const char *kindOf(const KeyboardTask &task)
{
    switch (task.type) {
    case TaskType::ConsumerKey:
        return "Consumer";
    case TaskType::Keystroke:
        return "Keystrokes";
    case TaskType::JISKeystroke:
        return "JIS Keystrokes";
    default:
        return "Keyboard";
    }
}

QString descriptionOf(const KeyboardTask &task)
{
    return formatted("{ %@ value:%u action:%u }", kindOf(task), task.value, task.action);
}
QString descriptionOf(const MouseButtonTask &task)
{
    return formatted("{ MouseButton button:%u action:%u }", task.button, task.action);
}
QString descriptionOf(const RelativePointerTask &task)
{
    return formatted("{ RelativePointer dx:%d dy:%d }", task.dx, task.dy);
}
QString descriptionOf(const AbsolutePointerTask &task)
{
    return formatted("{ AbsolutePointer xLoc:%d yLoc:%d minX:%d maxX:%d minY:%d maxY:%d }", task.xLoc,
                     task.yLoc, task.minXBound, task.maxXBound, task.minYBound, task.maxYBound);
}
QString descriptionOf(const WindowPointerTask &task)
{
    return formatted("{ WindowPointer corner:%d xLoc:%d yLoc:%d }", task.corner, task.xLoc, task.yLoc);
}
QString descriptionOf(const RememberPointerTask &) { return "{ RememberPointer }"; }
QString descriptionOf(const ReturnPointerTask &) { return "{ ReturnPointer }"; }
QString descriptionOf(const ScrollWheelTask &task)
{
    return formatted("{ ScrollWheel axis1:%d axis2:%d axis3:%d }", task.deltaAxis1, task.deltaAxis2,
                     task.deltaAxis3);
}
QString descriptionOf(const DelayTask &task)
{
    return formatted("{ Delay delay:%lu ms }", task.delayInMilliseconds);
}
QString descriptionOf(const KeystrokesDelayTask &task)
{
    return formatted("{ KeystrokesDelay delay:%lu ms }", task.delayInMilliseconds);
}

} // namespace

qint16 nearestTaskNumber(double value)
{
    using Limits = std::numeric_limits<qint16>;
    return qint16(std::clamp<double>(std::round(value), Limits::min(), Limits::max()));
}

std::optional<TaskRecord> recordOfTask(const VirtualDesktopTask &task)
{
    return std::visit([](const auto &one) { return recordOf(one); }, task);
}

QString descriptionOfTask(const VirtualDesktopTask &task)
{
    return std::visit([](const auto &one) { return descriptionOf(one); }, task);
}

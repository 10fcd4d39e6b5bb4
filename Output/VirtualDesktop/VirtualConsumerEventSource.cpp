#include "Output/VirtualDesktop/VirtualConsumerEventSource.h"

#include "Output/Driver/MasterDriverInterface.h"

void VirtualConsumerEventSource::performTask(const KeyboardTask &task, quint64 holder)
{
    auto &driver = MasterDriverInterface::sharedInterface();
    driver.transmitCorvaneTaskInfo(TaskRecord(TaskType::Modifiers, {quint32(modifierFlags())}));
    driver.transmitCorvaneTaskInfo(TaskRecord(TaskType::ConsumerKey, {task.action, task.value}), holder);
}

void VirtualConsumerEventSource::cancelAllActivity()
{
    MasterDriverInterface::sharedInterface().resetVirtualKeyboard();
}

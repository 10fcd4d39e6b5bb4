#pragma once

#include "Output/Driver/VirtualDesktopTask.h"
#include "Output/VirtualDesktop/VirtualEventSource.h"

/// Has the master driver press consumer keys, such as those for the volume.
class VirtualConsumerEventSource : public VirtualModifierEventSource
{
public:
    ~VirtualConsumerEventSource() override { VirtualConsumerEventSource::cancelAllActivity(); }

    void performTask(const KeyboardTask &task, quint64 holder);
    void cancelAllActivity() override;
};

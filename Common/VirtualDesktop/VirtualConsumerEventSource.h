#pragma once

#include "Common/DriverInterface/VirtualDesktopTask.h"
#include "Common/VirtualDesktop/VirtualEventSource.h"

/// Has the master driver press consumer keys, such as those for the volume.
class VirtualConsumerEventSource : public VirtualModifierEventSource
{
public:
    ~VirtualConsumerEventSource() override { VirtualConsumerEventSource::cancelAllActivity(); }

    void performTask(const KeyboardTask &task);
    void cancelAllActivity() override;
};

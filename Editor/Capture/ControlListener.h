#pragma once

#include "Devices/HIDEventHandler.h"

class ElementType;

/// A control that the user has just pressed, released or moved. It holds only while the handler runs.
struct UsedControl {
    std::shared_ptr<VXHIDDevice> device;
    const VXHIDElement &element;
    /// Null where the device's type doesn't know the control.
    std::shared_ptr<ElementType> type;
    const HIDValueEvent &event;
};

/// Tells of the controls that are used, before the programming acts on them. Its handler may stop it.
class ControlListener
{
public:
    enum Filter {
        AllDevices,
        WatchedPads ///< only the pads' known controls, and of those what the live events' options let through
    };
    using Handler = std::function<void(const UsedControl &)>;

    ControlListener(Filter filter, Handler handler);

    bool isRunning() const { return registration_ != nullptr; }
    void start();
    void stop() { registration_.reset(); }

private:
    std::shared_ptr<HIDEventHandler> listener_;
    HIDRegistration registration_;
};

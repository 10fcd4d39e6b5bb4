#include "Editor/Capture/ControlListener.h"

#include "Devices/DeviceCoordinator.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"
#include "Editor/Capture/LiveEventsController.h"

namespace
{

class Listener : public HIDEventHandler
{
public:
    Listener(ControlListener::Filter filter, ControlListener::Handler handler)
        : wantsAll_(filter == ControlListener::AllDevices), handler_(std::move(handler))
    {
    }

    void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override
    {
        const auto device = element ? std::dynamic_pointer_cast<VXHIDDevice>(element->device()) : nullptr;
        if (!device || (!wantsAll_ && device->vendorID() != vendorOfPads))
            return;
        const auto type = KnownDevicesController::sharedController().elementTypeForEvent(event, *device);
        if (wantsAll_ || (type && !LiveEventsController::ignoreEvent(event, *element)))
            handler_({device, *element, type, event});
    }

private:
    const bool wantsAll_;
    const ControlListener::Handler handler_;
};

} // namespace

ControlListener::ControlListener(Filter filter, Handler handler)
    : listener_(std::make_shared<Listener>(filter, std::move(handler)))
{
}

void ControlListener::start()
{
    if (!isRunning())
        registration_ = DeviceCoordinator::addHIDNotification(listener_);
}

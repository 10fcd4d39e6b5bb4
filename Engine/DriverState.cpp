#include "Engine/DriverState.h"

#include "Devices/Sources/SourceController.h"
#include "Platform/Machine.h"
#include "Programming/VirtualDevices/VirtualDeviceController.h"

using namespace Platform;

Driver::State driverState()
{
    return Machine::current().driver().state(VirtualDeviceController::sharedController().hasRefusedDevices());
}

void observeDriverState(Observations &observations, const std::function<void()> &call)
{
    for (const NotificationName &name :
         {DriverChangedNotification, SourceControllerSourceListDidChangeNotification, VirtualDevice_Started,
          VirtualDevice_Stopped})
        observations.observe(name, [call](const Notification &) { call(); });
}

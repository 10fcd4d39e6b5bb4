#include "Editor/Shared/TreeObserver.h"

#include "Applications/ProcessInfoController.h"
#include "Basics/CorvanePrefs.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/Types/DeviceType.h"
#include "Devices/Types/DeviceTypesController.h"
#include "Kit/Look.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/VirtualDevices/VirtualDevice.h"

using namespace Platform;

TreeObserver::TreeObserver(std::function<void()> refresh) : refresh_(std::move(refresh))
{
    for (const NotificationName &name :
         {CorvaneElementStateChanged, CorvaneElementEnabledStateChanged, ElementCollectionChildrenChanged,
          ElementCollectionEnabledStateChanged, ElementCollectionTitleChanged,
          ElementGroupChangedNotification, RootGroupEnabledStateChanged, VirtualDevice_EnabledStateChanged,
          ProcessInfoControllerChangedNotification, SourceControllerSourceListDidChangeNotification,
          DeviceTypesControllerTypeListChangedNotification,
          DeviceTypesControllerDeviceTypeChangedNotification, DevicePreferencesChangedNotification,
          PrefsControllerPrefsChanged, Look::Changed}) {
        observations_.observe(name, [this](const Notification &notification) {
            if (!as<ActionElement>(notification.sender))
                refresh_.request();
        });
    }
}

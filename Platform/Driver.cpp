#include "Platform/Driver.h"

const Platform::NotificationName Platform::DriverChangedNotification("DriverChanged");

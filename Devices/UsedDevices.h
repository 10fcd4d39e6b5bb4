#pragma once

#include "Platform/HID/PadModels.h"

#include <QStringList>

class VXHIDDevice;

/// The maker whose devices are all used, and the only one whose devices the editor lists.
using Platform::vendorOfPads;

/// Tells the device framework which devices the program uses. To be called once, before anything asks for a
/// device.
void useOwnChoiceOfDevices();

/// What keeps the device from being used, with what to do about it; empty when that is nothing or troubles
/// nobody. Keyboards are closed to most users, and matter only where the programming uses them.
QString problemOfDevice(const VXHIDDevice &device);
/// The same of all that are attached.
QStringList problemsOfUsedDevices();

#pragma once

#include "Platform/HID/PadModels.h"

#include <QStringList>

/// The maker whose devices are all used, and the only one whose devices the editor lists.
using Platform::vendorOfPads;

/// Tells the device framework which devices the program uses. To be called once, before anything asks for a
/// device.
void useOwnChoiceOfDevices();

/// What keeps attached devices that the program would use from being used, each with what to do about it.
QStringList problemsOfUsedDevices();

#pragma once

/// Tells the device framework which devices the program uses. To be called once, before anything asks for a
/// device.
void useOwnChoiceOfDevices();

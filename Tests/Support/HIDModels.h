#pragma once

#include "Platform/Simulated/SimulatedHID.h"

/// Devices for tests, with the report descriptors that such devices have.
namespace HIDModels
{

/// One report: a byte of modifiers, an unused byte and six slots for the keys with the usages 0 to 231. Five
/// LEDs.
Platform::HIDModel keyboard();

/// Five buttons, X, Y and a wheel, all relative.
Platform::HIDModel mouse();

/// Two sticks from 0 to 255 (X, Y, Z, Rz), a hat and twelve buttons. Two motors, which are vendor-defined
/// outputs.
Platform::HIDModel pad();

/// X and Y from -512 to 511, a throttle, a hat and four buttons.
Platform::HIDModel joystick();

/// Consumer keys in report 1, 16 bytes of data in report 2, and two settings of a byte each in feature
/// report 3. It has a pad's numbers and a pad's output, like a pad in a mode without key reports.
Platform::HIDModel keypad();

/// The interface of a pad that has its keys, as real ones describe it: as one long value, and its model says
/// what that means. Key n is `set(9, n, 1)`. The first thing written to it is the question how everything
/// stands.
///
/// 1029 has 24 keys, "Blue Backlight 1" to 24, as many red ones and two LEDs. 1227, with 36 bytes, has 128
/// keys, 260 lights and "Backlight Intensity".
Platform::HIDModel truePad(quint16 productID = 1029, quint8 inputLength = 32, quint8 reportID = 0);

} // namespace HIDModels

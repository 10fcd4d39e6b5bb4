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
/// report 3.
Platform::HIDModel keypad();

} // namespace HIDModels

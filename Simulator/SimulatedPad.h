#pragma once

#include "Platform/HID/HID.h"

/// The device of people who have none: the examples are made for it.
namespace SimulatedPad
{

inline constexpr quint32 buttonPage = 9;
inline constexpr quint32 buttonCount = 8;

inline Platform::HIDModel model()
{
    return {0x05F3, 0x0001, "Gantrix", "Simulated Pad",
            QByteArray::fromHex("05010907A101 0509190129081500250175019508 8102 C0")};
}

} // namespace SimulatedPad

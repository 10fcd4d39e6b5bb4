#pragma once

#include "Devices/Sources/SourceController.h"
#include "Devices/Types/ElementType.h"
#include "Support/HIDModels.h"

/// Simulated devices as the program has them.
namespace Sources
{

/// Plugs the device in and waits until it can be used.
std::shared_ptr<HIDActivitySource> attach(Platform::SimulatedHID &model,
                                          quint32 port = Platform::SimulatedHID::firstPort);

/// The first control with that usage.
quint32 cookieOf(const HIDActivitySource &source, quint32 usagePage, quint32 usage);
std::shared_ptr<ElementType> elementTypeOf(const HIDActivitySource &source, quint32 usagePage, quint32 usage);

/// What the program writes down of the device.
HIDDeviceAttributes record(const HIDActivitySource &source, quint32 index);

} // namespace Sources

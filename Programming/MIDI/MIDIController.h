#pragma once

#include "Basics/MIDIConfiguration.h"

#include <algorithm>

extern const Platform::NotificationName MIDIControllerDidApplyConfiguration;

/// Keeps the open virtual outputs as the user's settings list them.
namespace MIDIController
{

inline qint32 midiValueWithElementValue(qint32 value) { return std::clamp(value, 0, 0x7F); }

MIDIConfiguration &currentConfiguration();
void start();
void stop();
void applyConfiguration(const MIDIConfiguration &configuration);
/// Adds and opens those that imported programming brings along.
void importMIDIOutputs(const std::vector<VXMIDIAttributes> &outputs);

} // namespace MIDIController

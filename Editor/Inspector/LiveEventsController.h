#pragma once

#include "Peribus/VXHIDDevice.h"

class ActivitySource;

/// Which activity of the devices the editor shows or records. The user's choices hold for all windows.
namespace LiveEventsController
{

/// Those of ignored devices, of hidden and spurious controls and, unless it is wanted, of ordinary mouse use.
bool ignoreEvent(const HIDValueEvent &event, const HIDElement &element);
bool ignoreSource(const ActivitySource *source);
bool isCommonMouseElement(const HIDElement &element);

} // namespace LiveEventsController

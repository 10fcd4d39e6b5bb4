#pragma once

#include "Editor/Workspace/CollectionWSController.h"

/// Each makes the pane for an object of its class.
namespace Panes
{

using Topic = CollectionWSController::Topic;

CollectionWSController *deviceType(const Topic &topic);

CollectionWSController *virtualMouse(const Topic &topic);
CollectionWSController *virtualJoystick(const Topic &topic);
CollectionWSController *virtualTablet(const Topic &topic);

CollectionWSController *configuration(const Topic &topic);
CollectionWSController *mouseConfiguration(const Topic &topic);
CollectionWSController *gamingMouseConfiguration(const Topic &topic);

} // namespace Panes

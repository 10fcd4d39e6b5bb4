#pragma once

#include "Platform/Notifications.h"

// What the screenshot viewer and the inspectors of Cursor blocks tell each other.

/// With the point as "X Location" and "Y Location", the window's corner as "XOrigin" and "YOrigin", and the
/// screenshot's edges as "MinimumX", "MinimumY", "MaximumX" and "MaximumY".
inline const Platform::NotificationName MainImageViewPointSelected{"MainImageViewPointSelected"};
/// With "Corner".
inline const Platform::NotificationName MainImageViewCornerChanged{"MainImageViewCornerChanged"};

/// Both hold any of the three keys.
inline const Platform::NotificationName CursorPropertiesControllerCornerChangedNotification{
    "CursorPropertiesControllerCornerChangedNotification"};
inline const Platform::NotificationName CursorPropertiesControllerDistanceChangedNotification{
    "CursorPropertiesControllerDistanceChangedNotification"};
inline const QString CursorPropertiesControllerCorner = "CursorPropertiesControllerCorner";
inline const QString CursorPropertiesControllerXDistance = "CursorPropertiesControllerXDistance";
inline const QString CursorPropertiesControllerYDistance = "CursorPropertiesControllerYDistance";

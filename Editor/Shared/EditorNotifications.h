#pragma once

#include "Platform/Notifications.h"

/// Posted before a save, and before the editor asks whether there is something to save. Whoever holds an edit
/// that the user has not finished takes it in now.
inline const Platform::NotificationName EditorDelegateAboutToSave{"EditorDelegateAboutToSave"};
/// What the mouse holds is let go now: the command must find the programming as undo knows it.
inline const Platform::NotificationName EditorWillPerformCommand{"EditorWillPerformCommand"};
inline const Platform::NotificationName EditorDelegateAppearanceDidChangeNotification{
    "EditorDelegateAppearanceDidChangeNotification"};
inline const Platform::NotificationName CorvaneDidBecomeActiveNotification{
    "CorvaneDidBecomeActiveNotification"};
inline const Platform::NotificationName CorvaneWillResignActiveNotification{
    "CorvaneWillResignActiveNotification"};

/// Asks the main window for a category: 0 is the programming.
inline const Platform::NotificationName EditorControllerCategoryRequestNotification{
    "EditorControllerCategoryRequestNotification"};
inline const QString EditorControllerCategoryTag = "EditorControllerCategoryTag";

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

/// Posted after an import, for the main window to show what has come. The info holds the new items of the
/// programming, as `Elements`; there are none where only device types came.
inline const Platform::NotificationName ScratchpadControllerImport{"ScratchpadControllerImport"};
inline const QString ScratchpadControllerItemsKey = "ScratchpadControllerItemsKey";

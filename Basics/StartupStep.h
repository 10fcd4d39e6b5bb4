#pragma once

#include "Platform/Notifications.h"

/// Tells how the start gets on; the editor's start-up window shows it.
extern const Platform::NotificationName EditorDelegateStartupStep;
inline constexpr char EditorDelegateStartupStepMessageKey[] = "EditorDelegateStartupStepMessageKey"; ///< text
inline constexpr char EditorDelegateStartupStepTotalCountKey[] =
    "EditorDelegateStartupStepTotalCountKey"; ///< number
/// How many of the total have been done since the last step.
inline constexpr char EditorDelegateStartupStepIncrementalCountKey[] =
    "EditorDelegateStartupStepIncrementalCountKey";

/// Posts a step that has a text of its own.
void postStartupStep(Platform::Object *sender, const QString &message);

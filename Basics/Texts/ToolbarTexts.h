#pragma once

#include "Basics/Texts/NumberedText.h"

inline constexpr NumberedText toolbarTexts[] = {
    // Grid item
    {0, QT_TRANSLATE_NOOP("Gantrix", "Show Grid")},
    {1, QT_TRANSLATE_NOOP("Gantrix", "Hide Grid")},
    {2, QT_TRANSLATE_NOOP("Gantrix", "Show / Hide Grid")},
    {3, QT_TRANSLATE_NOOP("Gantrix", "Show or hide the Editor window's grid")},
    // Keystrokes Palette item
    {4, QT_TRANSLATE_NOOP("Gantrix", "Keystrokes Palette")},
    {5, QT_TRANSLATE_NOOP("Gantrix", "Keystrokes Palette")},
    {6, QT_TRANSLATE_NOOP("Gantrix", "Show the Keystrokes Palette")},
    // Screenshot Viewer item
    {7, QT_TRANSLATE_NOOP("Gantrix", "Screenshot Viewer")},
    {8, QT_TRANSLATE_NOOP("Gantrix", "Screenshot Viewer")},
    {9, QT_TRANSLATE_NOOP("Gantrix", "Show the Screenshot Viewer window")},
    // Master Control item
    {10, QT_TRANSLATE_NOOP("Gantrix", "Master Enable")},
    {11, QT_TRANSLATE_NOOP("Gantrix", "Master Disable")},
    {12, QT_TRANSLATE_NOOP("Gantrix", "Master Control")},
    {13, QT_TRANSLATE_NOOP("Gantrix", "Enable or Disable Gantrix's Programming")},
    // Helper Control item
    {14, QT_TRANSLATE_NOOP("Gantrix", "Stop Helper")},
    {15, QT_TRANSLATE_NOOP("Gantrix", "Stopping…")},
    {16, QT_TRANSLATE_NOOP("Gantrix", "Start Helper")},
    {17, QT_TRANSLATE_NOOP("Gantrix", "Starting…")},
    {18, QT_TRANSLATE_NOOP("Gantrix", "Helper Control")},
    {19, QT_TRANSLATE_NOOP("Gantrix", "Enable or Disable Gantrix's Helper application")},
    // Update item
    {20, QT_TRANSLATE_NOOP("Gantrix", "Update")},
    {21, QT_TRANSLATE_NOOP("Gantrix", "Check for Updates")},
};

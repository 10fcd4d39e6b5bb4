#include "Basics/Texts/Texts.h"

static constexpr NumberedText rows[] = {
    // Grid item
    {0, "Show Grid"},
    {1, "Hide Grid"},
    {2, "Show / Hide Grid"},
    {3, "Show or hide the Editor window's grid"},
    // Keystrokes Palette item
    {4, "Keystrokes Palette"},
    {5, "Keystrokes Palette"},
    {6, "Show the Keystrokes Palette window"},
    // Screenshot Viewer item
    {7, "Screenshot Viewer"},
    {8, "Screenshot Viewer"},
    {9, "Show the Screenshot Viewer window"},
    // Master Control item
    {10, "Master Enable"},
    {11, "Master Disable"},
    {12, "Master Control"},
    {13, "Enable or Disable Gantrix's Programming"},
    // Helper Control item
    {14, "Stop Helper"},
    {15, "Stopping…"},
    {16, "Start Helper"},
    {17, "Starting…"},
    {18, "Helper Control"},
    {19, "Enable or Disable Gantrix's Helper application"},
    // Update item
    {20, "Update"},
    {21, "Check for Updates"},
};

constinit const TextTable toolbarTexts = rows;

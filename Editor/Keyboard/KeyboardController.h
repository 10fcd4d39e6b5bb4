#pragma once

#include "Editor/Shared/Docks.h"

/// The keystrokes palette.
class KeyboardController : public PaletteDock
{
public:
    /// Offers the command that shows it.
    explicit KeyboardController(QWidget *mainWindow);
};

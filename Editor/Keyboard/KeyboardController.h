#pragma once

#include "Editor/Shared/ToolWindows.h"

/// The keystrokes palette.
class KeyboardController : public PaletteWindow
{
public:
    explicit KeyboardController(QWidget *mainWindow);
    /// Offers its command, and opens it if it was open when the editor last ended.
    static void restore(QWidget *mainWindow);

private:
    void closeEvent(QCloseEvent *) override;
};

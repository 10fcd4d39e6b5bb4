#include "Editor/Keyboard/KeyboardController.h"

#include "Basics/Localizers.h"
#include "Editor/Keyboard/KeySourceView.h"
#include "Editor/Shared/Commands.h"
#include "Platform/Preferences.h"

KeyboardController::KeyboardController(QWidget *mainWindow)
    : PaletteDock(localized("Keystrokes Palette"), mainWindow)
{
    setObjectName("Keystrokes");
    setAllowedAreas(Qt::BottomDockWidgetArea);
    setWidget(new KeySourceView);
    setVisible(Platform::UserDefaults::isOn("KeystrokesPaletteWindowVisible")); // by an earlier version
    Commands::offer(mainWindow, {{Command::ShowKeyboardPanel, [this] { reveal(); }}});
}

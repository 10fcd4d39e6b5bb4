#include "Editor/Keyboard/KeyboardController.h"

#include "Basics/Localizers.h"
#include "Editor/Keyboard/KeySourceView.h"
#include "Editor/Shared/SingleWindow.h"
#include "Kit/Layout.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Preferences.h"

using namespace Platform;

static constexpr auto visibleKey = "KeystrokesPaletteWindowVisible";

KeyboardController::KeyboardController(QWidget *mainWindow) : PaletteWindow(mainWindow)
{
    setWindowTitle(localized("Keystrokes Palette"));
    auto *keys = new KeySourceView;
    Layout::fill(*this, keys);
    // The first time it covers the foot of the page, where there are seldom blocks.
    const QSize size = keys->sizeHint();
    const QPoint corner =
        mainWindow->geometry().bottomRight() - QPoint(size.width() + 24, size.height() + 72);
    placeWindow(*this, {corner, size});
}

void KeyboardController::restore(QWidget *mainWindow)
{
    auto *single = new SingleWindow(
        "Keyboard", [](QWidget *parent) { return new KeyboardController(parent); }, mainWindow);
    const auto showWindow = [single] {
        // First, since a busy disk keeps the editor waiting: the window would have no contents meanwhile.
        if (!UserDefaults::isOn(visibleKey))
            UserDefaults::setValue(visibleKey, true);
        unroll(single->window());
        single->window().showNormal();
        static_cast<KeyboardController &>(single->window()).uncover();
    };
    Commands::offer(mainWindow, {{Command::ShowKeyboardPanel, showWindow}});
    if (UserDefaults::isOn(visibleKey))
        single->window().showNormal();
}

void KeyboardController::closeEvent(QCloseEvent *) { UserDefaults::setValue(visibleKey, false); }

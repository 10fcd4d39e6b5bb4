#pragma once

#include "Editor/Shared/Typing.h"

#include <QString>

#include <functional>
#include <optional>
#include <vector>

class QAction;
class QMenu;
class QObject;
class QWidget;

/// All that users can ask for by a menu, a shortcut, a tool button or a tile. Each has one row in the table
/// of Commands.cpp, with its text, shortcut and icon.
enum class Command {
    Separator, ///< a line between the items of a menu

    // The application and its windows
    Save,
    Quit,
    Undo,
    Redo,
    ShowPreferences,
    ShowKeyboardPanel,
    ShowImageViewer,
    MasterEnable,
    StartStopHelper,
    ShowGrid,
    About,
    LoadDriver,

    // Import, and what helps to try things out
    Import,
    ShowOutput,
    ShowDeviceActivity,

    // Help
    HelpBook,
    Website,
    UserForum,
    Acknowledgements,
    ShowProfile,
    CheckForUpdates,

    // Whatever is selected
    Cut,
    Copy,
    Paste,
    Delete,
    SelectAll,
    DeselectAll,

    // The outline and the tiles
    Export,
    NewGroup,
    NewPage,
    NewVirtualMouse,
    NewVirtualTablet,
    NewVirtualJoystick,
    EnableItems,
    CopyIdentifier,

    // Pages
    TogglePage,
    ResetPage,
    IsolateSelection,
    CopyPagePicture,
    RestoreVirtualDevice,

    // Palettes
    NewPalette,
    ShowSources,
    ShowLive,
    ShowOutputs,
    ShowScripts,
    ShowLogic,
    ShowBasicMath,
    ShowCalculations,
    ShowTimers,
    ShowExtras,

    // Inspectors
    NewInspector,
    ShowProperties,
    ShowNote,
    ShowQuickHelp,

    // The notes of the selected blocks
    ChooseFont,
    AlignLeft,
    AlignCenter,
    AlignRight,
    Justify,
};

/// How a command stands at the moment.
struct CommandState {
    bool enabled = true;
    bool visible = true;
    std::optional<bool> checked = {}; ///< menus show no mark beside a text that says the same
    QString text = {};                ///< in place of the table's, such as "Disable Page"
};

/// What a command does in one part of the editor.
struct CommandHandler {
    Command command;
    std::function<void()> perform;            ///< none: left to the widgets around, also by a text field
    std::function<CommandState()> state = {}; ///< none: always enabled
    bool isOfTextField = false;               ///< whoever is typing there goes on
};

/// A form that may be half filled in.
struct TypingHandler {
    std::function<Typing()> state;
    std::function<void()> finish;
};

/// A command is sought from a widget upwards through its parents, and last among those of the application.
/// The menu bar and the shortcuts start at `WorkingPlace::widget`, a context menu or a button at the widget
/// that it is made for. A command that nobody offers is disabled.
///
/// A text field carries out Cut, Copy, Paste and Select All itself, and Undo and Redo while it has typing of
/// its own to take back. Before any other command, what is half typed is finished: it is a step of its own,
/// and the last that Undo takes back.
namespace Commands
{

/// The widget, or with none the application, handles these for as long as it lives.
void offer(QWidget *widget, std::vector<CommandHandler> handlers);

/// The widget holds a form that is finished before commands.
void finishFirst(QWidget *widget, TypingHandler form);

/// The application no longer handles these.
void withdraw(const std::vector<Command> &commands);

CommandState state(Command command, QWidget *from);
/// Does nothing, and answers false, while the command is disabled.
bool perform(Command command, QWidget *from);

/// An action that shows the command's row and performs it from that widget; with none, from the focus.
QAction *action(Command command, QWidget *from, QObject *owner);
void addTo(QMenu &menu, const std::vector<Command> &commands, QWidget *from);
/// Some state has changed: the actions that are in sight follow, once, after this turn. Menus ask when they
/// open, and shortcuts when they are pressed.
void statesChanged();

} // namespace Commands

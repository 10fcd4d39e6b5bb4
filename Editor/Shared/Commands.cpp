#include "Editor/Shared/Commands.h"

#include "Basics/CorvaneUndoManager.h"
#include "Basics/Localizers.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/WorkingPlace.h"
#include "Kit/Deferred.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTextEdit>
#include <QTreeWidget>

namespace
{

struct Row {
    Command command;
    KnownText text;
    /// The desktop's own keys for it, or else ours.
    QKeySequence::StandardKey standardKey = QKeySequence::UnknownKey;
    const char *shortcut = nullptr;
    const char *icon = nullptr;
    KnownText toolTip = {};
};

/// Delete and Escape are no shortcuts: the page and the outline take these keys themselves. Which commands
/// the menu bar shows stands in MenuBar.cpp.
constexpr Row rows[] = {
    // The application and its windows
    {Command::Save, "Save", QKeySequence::Save},
    {.command = Command::Quit, .text = "Quit", .shortcut = "Ctrl+Q"},
    {Command::Undo, "Undo", QKeySequence::Undo},
    {Command::Redo, "Redo", QKeySequence::Redo},
    {.command = Command::ShowPreferences, .text = "Preferences…", .shortcut = "Ctrl+,"},
    {.command = Command::ShowKeyboardPanel,
     .text = "Keystrokes Palette",
     .shortcut = "Ctrl+K",
     .icon = "keystrokes_icon",
     .toolTip = "Show the Keystrokes Palette"},
    {.command = Command::ShowImageViewer,
     .text = "Screenshot Viewer",
     .icon = "Toolbar/ScreenshotViewer",
     .toolTip = "Show the Screenshot Viewer window"},
    {.command = Command::MasterEnable,
     .text = "Master Enable",
     .icon = "Toolbar/MasterControl",
     .toolTip = "Enable or Disable Gantrix's Programming"},
    {.command = Command::StartStopHelper,
     .text = "Start Helper",
     .icon = "helper_icon",
     .toolTip = "Enable or Disable Gantrix's Helper application"},
    {.command = Command::ShowGrid,
     .text = "Show Grid",
     .shortcut = "Ctrl+G",
     .icon = "Toolbar/Grid",
     .toolTip = "Show or hide the Editor window's grid"},
    {Command::About, "About Gantrix"},
    {Command::LoadDriver, "Request Driver…"},

    // Import, and what helps to try things out
    {.command = Command::Import, .text = "Import…", .shortcut = "Ctrl+O"},
    {Command::ShowOutput, "Output"},
    {Command::ShowDeviceActivity, "Device Activity"},

    // Help
    {Command::HelpBook, "Gantrix Help"},
    {Command::Website, "Gantrix Web Site"},
    {Command::UserForum, "User Forum"},
    {Command::Acknowledgements, "Acknowledgements"},
    {Command::ShowProfile, "Profile for Support"},
    {.command = Command::CheckForUpdates,
     .text = "Check for Updates…",
     .icon = "ToolbarUpdateHighlight",
     .toolTip = "Check for Updates"},

    // Whatever is selected
    {Command::Cut, "Cut", QKeySequence::Cut},
    {Command::Copy, "Copy", QKeySequence::Copy},
    {Command::Paste, "Paste", QKeySequence::Paste},
    {Command::Delete, "Delete"},
    {Command::SelectAll, "Select All", QKeySequence::SelectAll},
    {.command = Command::DeselectAll, .text = "Deselect All", .shortcut = "Ctrl+Shift+A"},

    // The outline and the tiles
    {.command = Command::Export, .text = "Export…", .shortcut = "Ctrl+E"},
    {.command = Command::NewGroup, .text = "New Group", .shortcut = "Ctrl+Shift+N"},
    {.command = Command::NewPage, .text = "New Page", .shortcut = "Ctrl+N"},
    {Command::NewVirtualMouse, "New Virtual Mouse"},
    {Command::NewVirtualTablet, "New Virtual Tablet"},
    {Command::NewVirtualJoystick, "New Virtual Joystick"},
    {Command::EnableItems, "Enable"},
    {Command::CopyIdentifier, "Copy Identifier"},

    // Pages
    {Command::TogglePage, "Enable Page"},
    {Command::ResetPage, "Reset Building Blocks"},
    {Command::IsolateSelection, "Isolate Selection"},
    {Command::CopyPagePicture, "Copy Picture of Page"},
    {Command::RestoreVirtualDevice, "Restore Virtual Device"},

    // Palettes
    {Command::NewPalette, "New Palette"},
    {.command = Command::ShowSources, .text = "Sources", .shortcut = "Ctrl+1"},
    {.command = Command::ShowLive, .text = "Live", .shortcut = "Ctrl+L"},
    {.command = Command::ShowOutputs, .text = "Outputs", .shortcut = "Ctrl+2"},
    {.command = Command::ShowScripts, .text = "Script", .shortcut = "Ctrl+3"},
    {.command = Command::ShowLogic, .text = "Logic", .shortcut = "Ctrl+4"},
    {.command = Command::ShowBasicMath, .text = "Basic Math", .shortcut = "Ctrl+5"},
    {.command = Command::ShowCalculations, .text = "Calculations", .shortcut = "Ctrl+6"},
    {.command = Command::ShowTimers, .text = "Timers", .shortcut = "Ctrl+7"},
    {.command = Command::ShowExtras, .text = "Extras", .shortcut = "Ctrl+8"},

    // Inspectors
    {Command::NewInspector, "New Inspector"},
    {.command = Command::ShowProperties, .text = "Properties", .shortcut = "Ctrl+I"},
    {.command = Command::ShowNote, .text = "Note", .shortcut = "Ctrl+Shift+I"},
    {.command = Command::ShowQuickHelp, .text = "Quick Help", .shortcut = "F1"},

    // The notes of the selected blocks
    {Command::ChooseFont, "Font…"},
    {Command::AlignLeft, "Align Left"},
    {Command::AlignCenter, "Center"},
    {Command::AlignRight, "Align Right"},
    {Command::Justify, "Justify"},
};

const Row &rowOf(Command command)
{
    const Row *row = std::ranges::find(rows, command, &Row::command);
    if (row == std::end(rows))
        qFatal("Command %d has no row", int(command));
    return *row;
}

/// By widget; those of the application stand under none.
std::map<const QWidget *, std::map<Command, CommandHandler>> &offers()
{
    static auto &offers = *new std::map<const QWidget *, std::map<Command, CommandHandler>>;
    return offers;
}

std::map<const QWidget *, TypingHandler> &forms()
{
    static auto &forms = *new std::map<const QWidget *, TypingHandler>;
    return forms;
}

/// The menu must do the same as the keys, which text fields take themselves.
template <class Field>
std::optional<CommandHandler> handlerOfTextField(Command command, Field *field, bool hasSelection,
                                                 bool canUndo, bool canRedo)
{
    const auto handler = [&](auto operation, bool enabled) {
        return CommandHandler{command, [=] { std::invoke(operation, field); },
                              [=] { return CommandState{enabled}; }, true};
    };
    if (command == Command::Undo && canUndo)
        return handler(&Field::undo, true);
    if (command == Command::Redo && canRedo)
        return handler(&Field::redo, true);
    switch (command) {
    case Command::Cut:
        return handler(&Field::cut, hasSelection && !field->isReadOnly());
    case Command::Copy:
        return handler(&Field::copy, hasSelection);
    case Command::Paste:
        return handler(&Field::paste, !field->isReadOnly());
    case Command::SelectAll:
        return handler(&Field::selectAll, true);
    case Command::Delete:
        return handler(&Field::cut, false); // not the thing whose name is being typed
    default:
        return {};
    }
}

std::optional<CommandHandler> handlerOf(Command command, QWidget *widget)
{
    if (const auto offer = offers().find(widget);
        offer != offers().end() && offer->second.contains(command)) {
        const CommandHandler &handler = offer->second.at(command);
        return handler.perform ? std::optional(handler) : std::nullopt;
    }
    const auto handlerOfArea = [=](auto *area) {
        return handlerOfTextField(command, area, area->textCursor().hasSelection(),
                                  area->document()->isUndoAvailable(), area->document()->isRedoAvailable());
    };
    if (auto *line = qobject_cast<QLineEdit *>(widget))
        return handlerOfTextField(command, line, line->hasSelectedText(), line->isUndoAvailable(),
                                  line->isRedoAvailable());
    if (auto *text = qobject_cast<QTextEdit *>(widget))
        return handlerOfArea(text);
    if (auto *text = qobject_cast<QPlainTextEdit *>(widget))
        return handlerOfArea(text);
    if (auto *list = qobject_cast<QTreeWidget *>(widget); list && command == Command::SelectAll)
        return CommandHandler{command, [=] { list->selectAll(); }};
    return {};
}

/// A copy, since a command may take away the widget that offered it.
std::optional<CommandHandler> find(Command command, QWidget *from)
{
    for (QWidget *widget = from ? from : WorkingPlace::widget(); widget; widget = widget->parentWidget())
        if (auto handler = handlerOf(command, widget))
            return handler;
    return handlerOf(command, nullptr);
}

CommandState stateOf(const std::optional<CommandHandler> &handler)
{
    if (!handler)
        return {.enabled = false};
    return handler->state ? handler->state() : CommandState{};
}

Typing typingInForms()
{
    Typing most = Typing::None;
    for (const auto &[widget, form] : forms())
        most = std::max(most, form.state());
    return most;
}

/// Answers false where nothing came of it, since what was typed is refused.
bool finishTyping()
{
    const Typing typing = typingInForms();
    if (typing == Typing::None)
        return true;
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    undoManager->endTurn();
    const size_t stepsBefore = undoManager->stepCount();
    for (const auto &[widget, form] : std::map(forms()))
        if (forms().contains(widget))
            form.finish();
    undoManager->endTurn(); // the command is another step
    return undoManager->stepCount() != stepsBefore || typing != Typing::Waiting;
}

/// Text fields claim the keys of Undo and Redo before the menu bar hears them. But only that knows whose turn
/// it is. Where it can't be used, as in a dialog, the field gets them after all.
class UndoKeys : public QObject
{
public:
    UndoKeys() { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::ShortcutOverride)
            return false;
        const auto *key = static_cast<QKeyEvent *>(event);
        if (!key->matches(QKeySequence::Undo) && !key->matches(QKeySequence::Redo))
            return false;
        event->ignore();
        return true;
    }
};

class CommandAction : public QAction
{
public:
    CommandAction(Command command, QWidget *from, QObject *owner)
        : QAction(owner), row_(rowOf(command)), from_(from), followsFocus_(!from)
    {
        if (row_.shortcut)
            setShortcut(QKeySequence(row_.shortcut));
        else if (row_.standardKey != QKeySequence::UnknownKey)
            setShortcuts(row_.standardKey);
        if (from) // only shown: it is the menu bar's action that hears the keys
            setShortcutContext(Qt::WidgetShortcut);
        if (row_.icon)
            setIcon(Look::toolIcon(row_.icon));
        setIconVisibleInMenu(false);
        if (row_.toolTip)
            setToolTip(localized(row_.toolTip));
        connect(this, &QAction::triggered, this, [this] { perform(); });
        all().insert(this);
        refresh();
    }
    ~CommandAction() override { all().erase(this); }

    static std::set<CommandAction *> &all()
    {
        static auto &actions = *new std::set<CommandAction *>;
        return actions;
    }

    void refresh()
    {
        const CommandState now =
            followsFocus_ || from_ ? Commands::state(row_.command, from_) : CommandState{.enabled = false};
        const bool isInMenu = qobject_cast<QMenu *>(parent());
        const QString text = now.text.isEmpty() ? localized(row_.text) : now.text;
        setText(isInMenu ? Widgets::menuText(text) : text);
        setCheckable(now.checked && (now.text.isEmpty() || !isInMenu));
        setChecked(now.checked.value_or(false));
        setEnabled(now.enabled);
        setVisible(now.visible);
    }

    /// Qt passes no shortcut to a disabled action, and in a closed menu nobody keeps the state up to date.
    void listenForShortcut()
    {
        if (followsFocus_) {
            setEnabled(true);
            setVisible(true);
        }
    }

    bool isInSight() const
    {
        return std::ranges::any_of(associatedObjects(), [](QObject *object) {
            const auto *menu = qobject_cast<QMenu *>(object);
            return !menu || menu->isVisible();
        });
    }

private:
    /// Two actions that claim the same keys show the same command.
    bool event(QEvent *event) override
    {
        if (event->type() != QEvent::Shortcut)
            return QAction::event(event);
        perform();
        return true;
    }

    void perform()
    {
        if (followsFocus_ || from_)
            Commands::perform(row_.command, from_);
    }

    const Row &row_;
    QPointer<QWidget> from_;
    bool followsFocus_;
};

} // namespace

void Commands::offer(QWidget *widget, std::vector<CommandHandler> handlers)
{
    if (widget && !offers().contains(widget))
        QObject::connect(widget, &QObject::destroyed, [widget] { offers().erase(widget); });
    auto &offered = offers()[widget];
    for (CommandHandler &handler : handlers)
        offered.insert_or_assign(handler.command, std::move(handler));
    WorkingPlace::widget(); // starts to follow the focus
    static const auto &undoKeys [[maybe_unused]] = *new UndoKeys;
    statesChanged();
}

void Commands::finishFirst(QWidget *widget, TypingHandler form)
{
    QObject::connect(widget, &QObject::destroyed, [widget] { forms().erase(widget); });
    forms().insert_or_assign(widget, std::move(form));
}

void Commands::withdraw(const std::vector<Command> &commands)
{
    for (const Command command : commands)
        offers()[nullptr].erase(command);
}

CommandState Commands::state(Command command, QWidget *from)
{
    CommandState state = stateOf(find(command, from));
    state.enabled |=
        (command == Command::Save || command == Command::Undo) && typingInForms() == Typing::Waiting;
    return state;
}

bool Commands::perform(Command command, QWidget *from)
{
    statesChanged();
    const auto handler = find(command, from);
    if (!handler || !state(command, from).enabled)
        return false;
    Platform::post(EditorWillPerformCommand);
    // With a text that is refused, the old value is back: there is no more to undo.
    if (!handler->isOfTextField && !finishTyping() && command == Command::Undo)
        return true;
    const StandsAlone step;
    handler->perform();
    return true;
}

QAction *Commands::action(Command command, QWidget *from, QObject *owner)
{
    return new CommandAction(command, from, owner);
}

void Commands::addTo(QMenu &menu, const std::vector<Command> &commands, QWidget *from)
{
    for (const Command command : commands) {
        if (command == Command::Separator) {
            menu.addSeparator();
            continue;
        }
        auto *action = new CommandAction(command, from, &menu);
        menu.addAction(action);
        action->listenForShortcut();
        QObject::connect(&menu, &QMenu::aboutToShow, action, &CommandAction::refresh);
        QObject::connect(&menu, &QMenu::aboutToHide, action, &CommandAction::listenForShortcut);
    }
}

void Commands::statesChanged()
{
    static auto &refresh = *new OnceAfterTurn([] {
        for (CommandAction *action : std::set(CommandAction::all()))
            if (CommandAction::all().contains(action) && action->isInSight())
                action->refresh();
    });
    if (!CommandAction::all().empty())
        refresh.request();
}

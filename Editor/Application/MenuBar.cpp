#include "Editor/Application/MenuBar.h"

#include "Basics/Localizers.h"
#include "Editor/Import/ImportCommands.h"
#include "Editor/Shared/Commands.h"
#include "Kit/Layout.h"
#include "Kit/Widgets.h"
#include "Platform/Bundle.h"

#include <QMenuBar>
#include <QToolButton>

using enum Command;

void fillMenuBar(QMenuBar &menuBar)
{
    const struct {
        KnownText title;
        std::vector<Command> commands;
    } menus[] = {
        {"File",
         {NewPage, NewGroup, NewVirtualMouse, NewVirtualTablet, NewVirtualJoystick, Separator, Save, Import,
          Export, Separator, Quit}},
        {"Edit",
         {Undo, Redo, Separator, Cut, Copy, CopyPagePicture, Paste, Delete, Separator, SelectAll, DeselectAll,
          IsolateSelection, Separator, ShowPreferences}},
        {"View", {ShowGrid, Separator, ShowKeyboardPanel, ShowImageViewer}},
        {"Palette",
         {ShowSources, ShowLive, ShowOutputs, ShowScripts, ShowLogic, ShowBasicMath, ShowCalculations,
          ShowTimers, ShowExtras, Separator, NewPalette}},
        {"Inspector", {ShowProperties, ShowNote, ShowQuickHelp, Separator, NewInspector}},
        {"Note", {ChooseFont, Separator, AlignLeft, AlignCenter, AlignRight, Justify}},
        {"Tools",
         {MasterEnable, StartStopHelper, Separator, ResetPage, Separator, ShowOutput, ShowDeviceActivity}},
        {"Help",
         {HelpBook, Website, UserForum, Separator, ShowProfile, CheckForUpdates, Separator, Acknowledgements,
          About}},
    };
    for (const auto &[title, commands] : menus) {
        QMenu &menu = *menuBar.addMenu(Widgets::menuText(localized(title)));
        for (const Command command : commands) {
            Commands::addTo(menu, {command}, nullptr);
            if (command == Import)
                ImportCommands::addExamplesMenu(menu, Platform::Bundle::resource("Examples"));
        }
    }
}

QWidget *makeToolButtons()
{
    constexpr struct {
        Command command;
        KnownText name;
    } buttons[] = {
        {MasterEnable, "Master Control"},
        {StartStopHelper, "Helper Control"},
        {Separator, {}},
        {ShowGrid, "Show / Hide Grid"},
        {Separator, {}},
        {ShowKeyboardPanel, "Keystrokes Palette"},
        {ShowImageViewer, "Screenshot Viewer"},
        {CheckForUpdates, "Update"},
    };
    QBoxLayout *row = Layout::row();
    for (const auto &[command, name] : buttons) {
        if (command == Separator) {
            row->addSpacing(Layout::gap);
            continue;
        }
        auto *button = new QToolButton;
        button->setDefaultAction(Commands::action(command, button, button));
        if (!button->defaultAction()->isVisible())
            button->hide();
        QObject::connect(button->defaultAction(), &QAction::visibleChanged, button,
                         [=] { button->setVisible(button->defaultAction()->isVisible()); });
        button->setAccessibleName(localized(name));
        button->setAutoRaise(true);
        button->setIconSize({20, 20});
        row->addWidget(button);
    }
    return Layout::widgetOf(row);
}

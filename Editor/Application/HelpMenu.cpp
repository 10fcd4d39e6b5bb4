#include "Editor/Application/HelpMenu.h"

#include "Basics/Localizers.h"
#include "Editor/Inspector/Help.h"
#include "Editor/Shared/Addresses.h"
#include "Editor/Shared/Alerts.h"
#include "Editor/Shared/Commands.h"
#include "Platform/Bundle.h"
#include "Platform/Launcher.h"
#include "Platform/Machine.h"

namespace
{

QUrl acknowledgements() { return QUrl::fromLocalFile(Platform::Bundle::resource("Acknowledgements.html")); }

CommandHandler opening(Command command, QUrl (*address)())
{
    const auto open = [=] {
        if (!Platform::Machine::current().launcher().open(address()))
            showAlert(localized("No application was found to open this:"),
                      address().toDisplayString(QUrl::PreferLocalFile));
    };
    const auto state = [=] {
        const bool isThere = !address().isEmpty();
        return CommandState{.enabled = isThere, .visible = isThere};
    };
    return {command, open, state};
}

} // namespace

void offerHelpCommands(QWidget *mainWindow)
{
    Commands::offer(mainWindow, {{Command::HelpBook, [=] { Inspector::openHelpBook({}, mainWindow); }},
                                 opening(Command::Website, Addresses::website),
                                 opening(Command::UserForum, Addresses::userForum),
                                 opening(Command::Acknowledgements, acknowledgements)});
}

#include "Editor/Import/ImportCommands.h"

#include "Basics/TextScanner.h"
#include "Editor/Import/ScratchpadController.h"
#include "Editor/Shared/Alerts.h"
#include "Editor/Shared/Commands.h"
#include "Kit/Widgets.h"
#include "Kit/WindowAdditions.h"

#include <QFileDialog>
#include <QMenu>

namespace ImportCommands
{

static void doImport(QWidget *mainWindow)
{
    QFileDialog dialog(mainWindow, localized("Import"), ExportFile::usualFolder(),
                       localized("Gantrix Data") + " (*.gantx)");
    dialog.setFileMode(QFileDialog::ExistingFile);
    if (dialog.exec() != QDialog::Accepted)
        return;
    ExportFile::rememberFolderOf(dialog.selectedFiles().value(0));
    openScratchpads(dialog.selectedFiles(), mainWindow);
}

void offer(QWidget *mainWindow)
{
    Commands::offer(mainWindow, {{Command::Import, [=] { doImport(mainWindow); }}});
}

void openScratchpads(const QStringList &paths, QWidget *mainWindow)
{
    for (const QString &path : paths) {
        ScratchpadController *window = nullptr;
        int others = 0;
        for (QObject *child : mainWindow->children()) {
            auto *open = dynamic_cast<ScratchpadController *>(child);
            if (open && open->isVisible() && open->path() == path)
                window = open;
            else if (open && open->isVisible())
                ++others;
        }
        if (!window) {
            window = new ScratchpadController(path, mainWindow);
            window->move(window->pos() + QPoint(24, 24) * (others % 8)); // so that none is hidden
        }
        bringToFront(*window);
    }
}

void addExamplesMenu(QMenu &parent, const QString &folder)
{
    std::map<int, std::pair<QString, QString>> examples; // title and path
    for (const QFileInfo &file :
         folder.isEmpty() ? QFileInfoList() : QDir(folder).entryInfoList({"*.gantx"})) {
        TextScanner name(file.fileName());
        if (!name.scanLiteral("Example"))
            continue;
        const auto number = name.scanInt();
        if (!number || !name.scanLiteral("-"))
            continue;
        if (const QString title = name.scanUpTo(".gantx"); !title.isEmpty())
            examples[*number] = {title, file.filePath()};
    }
    if (examples.empty())
        return;

    QMenu *menu = parent.addMenu(Widgets::menuText(localized("Import Example")));
    for (const auto &[number, example] : examples) {
        const QString text = Platform::formatted("%d. %@", number, example.first);
        menu->addAction(Widgets::menuText(text), [title = example.first, path = example.second] {
            if (!ScratchpadController::importContentsOf(path, title))
                showAlert(localized("The file '%@' does not contain data that can be imported.",
                                    QFileInfo(path).fileName()),
                          {});
        });
    }
}

} // namespace ImportCommands

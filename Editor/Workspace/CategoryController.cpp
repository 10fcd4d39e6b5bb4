#include "Editor/Workspace/CategoryController.h"

#include "Basics/Localizers.h"
#include "Editor/Shared/Alerts.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/SavePanel.h"
#include "Editor/Transfer/ExportFile.h"
#include "Kit/Layout.h"
#include "Kit/TextArea.h"
#include "Kit/Widgets.h"
#include "Platform/PropertyLists/PropertyList.h"

#include <QRadioButton>

using namespace Platform;

void CategoryController::resignCurrentController()
{
    changeTopic(nullptr);
    current_ = false;
}

void CategoryController::changeTopic(const Topic &topic, bool allowRepeats)
{
    if (current_)
        host_.showTopic(topic, allowRepeats);
}

QString CategoryController::defaultExportFilename() const { return localized("Gantrix Data"); }

/// In a window of its own, since the desktop's file dialog takes no controls of ours.
bool CategoryController::askForExportOptions()
{
    QDialog dialog(listView()->window());
    dialog.setWindowTitle(localized("Export"));
    auto *everything = Widgets::button<QRadioButton>(localized("All Items"));
    auto *selection = Widgets::button<QRadioButton>(localized("Selected Items"));
    auto *missing = Widgets::label(missingFromSelection());
    missing->hide();
    if (!missing->text().isEmpty())
        QObject::connect(selection, &QRadioButton::toggled, missing, &QWidget::setVisible);
    auto *description = new TextArea;
    description->setPlainText(exportDescription_);
    description->setTabChangesFocus(true);
    using namespace Layout;
    fill(dialog,
         column({form({{localized("Export"), everything},
                       {{}, selection},
                       {localized("Description"), description}}),
                 missing, Widgets::dialogButtons(dialog, localized("Export…"), localized("Cancel"))}),
         edge);
    (exportsEverything_ ? everything : selection)->setChecked(true);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    exportsEverything_ = everything->isChecked();
    exportDescription_ = description->toPlainText();
    return true;
}

void CategoryController::doExportSelection()
{
    post(EditorDelegateAboutToSave);
    if (!askForExportOptions())
        return;
    const QString title =
        exportsEverything_ ? CategoryController::defaultExportFilename() : defaultExportFilename();
    SavePanel panel(listView()->window(), localized("Export"), localized("Gantrix Data"),
                    ExportFile::usualFolder() + '/' + ExportFile::fileNameFor(title));
    if (panel.exec() != QDialog::Accepted)
        return;

    const QString path = panel.selectedFiles().value(0);
    ExportFile::rememberFolderOf(path);
    const QVariantMap content = scratchpadDictionary(exportsEverything_, exportDescription_);
    QString problem;
    if (!content.isEmpty() && !writePropertyListFile(path, content, &problem, FileRights::Usual))
        showAlert(localized("The file \"%@\" could not be written.", QFileInfo(path).fileName()), problem);
}

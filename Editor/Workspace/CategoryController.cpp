#include "Editor/Workspace/CategoryController.h"

#include "Basics/Localizers.h"
#include "Editor/Transfer/ExportFile.h"
#include "Platform/PropertyLists/PropertyList.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Platform;

const NotificationName EditorControllerCategoryRequestNotification{
    "EditorControllerCategoryRequestNotification"};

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
    auto *everything = new QRadioButton(localized("All Items"));
    auto *selection = new QRadioButton(localized("Selected Items"));
    auto *description = new QPlainTextEdit(exportDescription_);
    description->setTabChangesFocus(true);
    description->setAccessibleName(localized("Description:"));
    auto *buttons = new QDialogButtonBox;
    buttons->addButton(localized("Export…"), QDialogButtonBox::AcceptRole)->setDefault(true);
    buttons->addButton(localized("Cancel"), QDialogButtonBox::RejectRole);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);

    auto *form = new QFormLayout(&dialog);
    form->setContentsMargins(12, 12, 12, 12);
    form->setSpacing(6);
    form->setLabelAlignment(Qt::AlignRight);
    form->addRow(localized("Export:"), everything);
    form->addRow(QString(), selection);
    form->addRow(localized("Description:"), description);
    form->addRow(buttons);
    (exportsEverything_ ? everything : selection)->setChecked(true);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    exportsEverything_ = everything->isChecked();
    exportDescription_ = description->toPlainText();
    return true;
}

void CategoryController::doExportSelection()
{
    if (!askForExportOptions())
        return;
    QFileDialog dialog(listView()->window(), localized("Export"), {},
                       localized("Gantrix Data") + " (*.gantx)");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix("gantx");
    dialog.selectFile(ExportFile::fileNameFor(defaultExportFilename()));
    if (dialog.exec() != QDialog::Accepted)
        return;

    const QString path = dialog.selectedFiles().value(0);
    const QVariantMap content = scratchpadDictionary(exportsEverything_, exportDescription_);
    QString problem;
    if (content.isEmpty() || writePropertyListFile(path, content, &problem))
        return;
    QMessageBox alert(QMessageBox::Warning, localized("Export"),
                      localized("The file \"%@\" could not be written.", QFileInfo(path).fileName()) +
                          "\n\n" + problem,
                      QMessageBox::Ok, listView()->window());
    alert.setTextFormat(Qt::PlainText);
    alert.exec();
}

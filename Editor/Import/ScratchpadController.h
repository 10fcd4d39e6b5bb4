#pragma once

#include "Editor/Transfer/ExportFile.h"

#include <QDialog>

class QLabel;
class QProgressBar;

/// Reads one export file and asks whether to import what it holds. It is deleted when it closes, and with it
/// ends the interest in a file that is still being read.
class ScratchpadController : public QDialog
{
public:
    ScratchpadController(const QString &path, QWidget *mainWindow);

    /// At once and without a question, as a group of that title. Answers whether the file held anything to
    /// import.
    static bool importContentsOf(const QString &path, const QString &title);

    const QString &path() const { return path_; }
    void accept() override;

private:
    void readInBackground();
    void updateImportWindow(const QVariant &file);
    void showTexts(const QString &primary, const QString &secondary);

    const QString path_;
    std::optional<ExportFile::Import> import_; ///< while there is something to import
    QLabel *const primaryText_;
    QLabel *const secondaryText_;
    QProgressBar *const progressIndicator_;
    QPushButton *const importButton_;
    QPushButton *const cancelButton_;
};

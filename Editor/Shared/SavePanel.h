#pragma once

#include <QFileDialog>

/// Asks where to save a file. This is Qt's own dialog: that of the desktop adds the ending after it has asked
/// whether to replace a file, and has no room for a note.
class SavePanel : public QFileDialog
{
public:
    /// The proposed path gives the ending. The kind of files is shown beside it.
    SavePanel(QWidget *parent, const QString &title, const QString &kind, const QString &proposedPath);

    void addNote(const QString &text);
    /// Adds the ending first. Qt's default ending would leave a name with any dot as it is.
    void accept() override;

private:
    const QString ending_;
};

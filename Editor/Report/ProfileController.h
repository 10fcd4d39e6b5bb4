#pragma once

#include "Editor/Report/ProfileArchive.h"

#include <QWidget>

class QLabel;
class QProgressBar;
class QTextEdit;
class QTreeWidget;
class QTreeWidgetItem;

/// The window that shows, for support, what is installed and what the machine is like, and saves it all.
class ProfileController : public QWidget
{
public:
    explicit ProfileController(QWidget *mainWindow);
    ~ProfileController() override;

    /// Asks where.
    void doSave();
    void saveTo(const QString &path);

private:
    void showEvent(QShowEvent *event) override;
    void buildPages();
    void showSelectedPage(bool refresh);
    ProfileEntry *selectedEntry();

    QLabel *date_;
    QLabel *message_;
    QProgressBar *progress_;
    QTreeWidget *outline_;
    QTextEdit *information_;
    std::map<const QTreeWidgetItem *, ProfileEntry> entries_;
    std::list<std::optional<ProfileArchive>> saves_;
    bool isLastWindow_ = false; ///< the editor ends, and waits for the saves
    Platform::Observations observations_;
};

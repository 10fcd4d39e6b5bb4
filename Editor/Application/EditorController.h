#pragma once

#include "Platform/Notifications.h"
#include "Platform/Timer.h"

#include <QMainWindow>
#include <QSocketNotifier>

#include <optional>

class HelperController;
class QMessageBox;
class VXStatusBar;
class WorkspaceView;

/// The main window: menu bar, workspace and status bar, and the switches that the status bar shows.
class EditorController : public QMainWindow
{
public:
    /// The window never closes by itself: it asks for the command that quits.
    explicit EditorController(const HelperController &helper);
    ~EditorController() override;

    /// Null while there is none.
    static EditorController *sharedController();
    /// Answers `QMessageBox::Save`, `Cancel` or `Discard`.
    QMessageBox *alertToHandleUnsavedChanges();

    void doOpenWindow();
    void storeWindowState() const;
    bool hasPendingEdits() const;

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void setupStatusBar();
    void offerCommands();
    void refreshStatus();
    void doMasterEnable();
    void doChangeGridPreference();
    void doStartStopHelper();
    void endHelperChange();
    void doLoadKext();

    const HelperController &helper_;
    bool isMasterEnabled_; ///< as last announced: the programming also rests while the machine sleeps
    bool isHelperChanging_ = false; ///< a start or stop was asked for and has not been seen yet
    std::optional<QRect> placeBeforeMaximized_;
    Platform::Timer placeTimer_;
    Platform::Timer helperDeadline_;
    std::unique_ptr<QSocketNotifier> helperEnd_;
    WorkspaceView *workspace_;
    VXStatusBar *statusBar_;
    Platform::Observations observations_;
};

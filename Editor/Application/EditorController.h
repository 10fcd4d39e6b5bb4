#pragma once

#include "Editor/Workspace/WorkspaceView.h"
#include "Kit/Deferred.h"
#include "Platform/Timer.h"

#include <QSocketNotifier>

#include <optional>

class DockList;
class HelperController;
class QMessageBox;
class VXStatusBar;

/// The main window: menu bar, workspace, docks and status bar, and the switches that the status bar shows.
class EditorController : public WorkspaceView
{
public:
    /// The window never closes by itself: it asks for the command that quits.
    explicit EditorController(const HelperController &helper);
    ~EditorController() override;

    /// Null while there is none.
    static EditorController *sharedController();
    /// Answers `QMessageBox::Save`, `Cancel` or `Discard`.
    QMessageBox *alertToHandleUnsavedChanges();

    /// Puts the docks and the window where they were at the last quit or, the first time, where they fit
    /// best.
    void restorePlaces(DockList &inspectors, DockList &palettes, QDockWidget &keystrokes);
    void storePlaces() const;
    void doOpenWindow();

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    /// The Tab key goes around outline, pane, docks and status bar.
    bool focusNextPrevChild(bool next) override;

private:
    bool restoreDocks();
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
    bool isStarting_ = true;        ///< until it has kept its place for a moment
    std::optional<Qt::WindowStates> stateAtStart_; ///< until it is first used
    std::optional<QRect> placeBeforeMaximized_;
    Platform::Timer placeTimer_;
    Platform::Timer helperDeadline_;
    std::unique_ptr<QSocketNotifier> helperEnd_;
    VXStatusBar *statusBar_;
    OnceAfterTurn refresh_{[this] { refreshStatus(); }};
    Platform::Observations observations_;
};

#pragma once

#include "Editor/Capture/LiveEventsController.h"
#include "Editor/Inspector/Panels/Panels.h"
#include "Editor/Shared/Docks.h"
#include "Kit/Deferred.h"

class NoteView;
class QBoxLayout;
class QComboBox;
class QLabel;
class QStackedWidget;
class QToolButton;

/// An inspector. It shows the settings, the notes or the help of what is selected, and follows the
/// selection unless it is locked.
class InfoController : public Dock
{
public:
    enum Content { Properties = 1, Note = 2, Help = 3 };

    explicit InfoController(QWidget *mainWindow);
    ~InfoController() override;

    /// Makes those of the last run, and offers the commands that show them.
    static std::unique_ptr<DockList> restoreAll(QWidget *mainWindow);

    QVariantMap stateToRestore() const override;
    void restoreWindowState(const QVariantMap &state) override;
    void showContent(int tag) override;
    void takeFocus();

    QSize sizeHint() const override;
    bool isLocked() const;
    /// Of the inspectors that follow the selection, it is the one that was used last.
    bool isFirstUnlockedInfoController();
    const Inspector::Elements &selectedObjects() const { return selectedObjects_; }
    LiveEventsController &liveEventsController() { return liveEventsController_; }
    /// Null when the objects have nothing to set in common.
    PropertiesController *propertiesController() const { return propertiesController_; }

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool hidesOnDeactivate() const override;

private:
    QWidget *makeBar();
    void followLater();
    void follow();
    void updateSelection(const Inspector::Elements &elements, const QVariantMap &userInfo);
    void updateTexts();
    void updateTitle();
    void finishEditing();

    Inspector::Elements selectedObjects_;
    QVariantMap persistentControllerValues_;
    OnceAfterTurn following_{[this] { follow(); }};
    OnceAFrame untilRelease_{[this] { follow(); }};
    QVariantMap announcedUserInfo_; ///< of the selection that is due
    LiveEventsController liveEventsController_;

    QComboBox *popUp_;
    QToolButton *lock_;
    QToolButton *helpButton_;
    QLabel *heading_;
    QStackedWidget *panels_;
    QBoxLayout *properties_;
    QLabel *propertiesLabel_;
    PropertiesController *propertiesController_ = nullptr;
    NoteView *noteView_;
    QLabel *helpTitle_;
    QLabel *helpContent_;
    QLabel *helpLabel_;
    Platform::Observations observations_;
};

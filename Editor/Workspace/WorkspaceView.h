#pragma once

#include "Editor/Shared/TreeObserver.h"
#include "Editor/Workspace/CategoryController.h"

#include <QMainWindow>

class GroupPageController;
class PaneTitle;
class QComboBox;
class QMenu;
class QStackedLayout;

/// Posted when the pane of an object has come, and when one has gone and left the place empty.
extern const Platform::NotificationName EditorControllerTopicAreaFilled;
extern const Platform::NotificationName EditorControllerTopicAreaCleared;

/// The main window without what stands around it: the category with its outline in a dock at the left, the
/// pane of what is selected there in the middle. It also takes the blocks and devices that are dropped
/// anywhere else on it, but for other docks.
class WorkspaceView : public QMainWindow, public CategoryController::Host
{
public:
    /// The tool buttons stand above the pane, at the right of its title.
    explicit WorkspaceView(QWidget *toolButtons);
    ~WorkspaceView() override;

    CategoryController &currentController() const { return *currentController_; }
    CollectionWSController &currentPane() const override { return *pane_; }

protected:
    bool event(QEvent *event) override;
    void showEvent(QShowEvent *event) override;

    QDockWidget *outline_;

private:
    QWidget *makeCategoryPanel();
    QWidget *makeWorkspacePanel(QWidget *toolButtons);
    void loadController(int tag);
    void showTopic(const CategoryController::Topic &topic, bool allowRepeats) override;
    void showProgramming() override { loadController(0); }
    void refreshPane();

    QComboBox *categoryPopUp_;
    QMenu *actionMenu_;
    QStackedLayout *lists_;
    PaneTitle *paneTitle_;
    QWidget *paneParent_;

    std::vector<std::unique_ptr<CategoryController>> categories_; ///< by their tags
    GroupPageController *programming_ = nullptr;                  ///< the first of them
    CategoryController *currentController_ = nullptr;
    CollectionWSController *pane_ = nullptr;
    TreeObserver tree_{[this] { refreshPane(); }};
    Platform::Observations observations_;
};

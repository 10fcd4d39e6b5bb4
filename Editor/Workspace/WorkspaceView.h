#pragma once

#include "Editor/Shared/TreeObserver.h"
#include "Editor/Workspace/CategoryController.h"

#include <QWidget>

class GroupPageController;
class PaneTitle;
class QComboBox;
class QMenu;
class QStackedLayout;
class VXSplitView;

/// Posted when the pane of an object has come, and when one has gone and left the place empty.
extern const Platform::NotificationName EditorControllerTopicAreaFilled;
extern const Platform::NotificationName EditorControllerTopicAreaCleared;

/// All of the main window below its menu bar: the category with its outline at the left, the pane of what is
/// selected there at the right. The status bar is inside, so that the same commands hold there. It also takes
/// the blocks and devices that are dropped anywhere else on its window.
class WorkspaceView : public QWidget, public CategoryController::Host
{
public:
    /// The tool buttons stand above the pane, at the right of its title.
    explicit WorkspaceView(QWidget *toolButtons, QWidget *statusBar = nullptr);
    ~WorkspaceView() override;

    CategoryController &currentController() const { return *currentController_; }
    CollectionWSController &currentPane() const override { return *pane_; }

protected:
    void resizeEvent(QResizeEvent *event) override;
    void showEvent(QShowEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *makeCategoryPanel();
    QWidget *makeWorkspacePanel(QWidget *toolButtons);
    void loadController(int tag);
    void showTopic(const CategoryController::Topic &topic, bool allowRepeats) override;
    void showProgramming() override { loadController(0); }
    void refreshPane();

    VXSplitView *splitView_;
    QWidget *statusBar_;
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

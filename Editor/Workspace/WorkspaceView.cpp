#include "Editor/Workspace/WorkspaceView.h"

#include "Editor/Page/PageView.h"
#include "Editor/Shared/Docks.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/WorkingPlace.h"
#include "Editor/Workspace/CollectionWSController.h"
#include "Editor/Workspace/ControllersController.h"
#include "Editor/Workspace/GroupPageController.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"
#include "Platform/UndoManager.h"

#include <QApplication>
#include <QComboBox>
#include <QDropEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QStackedLayout>
#include <QStyleOptionToolButton>
#include <QStylePainter>
#include <QToolButton>

using namespace Layout;
using namespace Platform;

const NotificationName EditorControllerTopicAreaFilled{"EditorControllerTopicAreaFilled"};
const NotificationName EditorControllerTopicAreaCleared{"EditorControllerTopicAreaCleared"};

/// Where room is short it is the title that gives way, not the state.
class PaneTitle : public QLabel
{
public:
    PaneTitle()
    {
        setTextFormat(Qt::PlainText);
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    }

    void display(const QString &title, const QString &state)
    {
        title_ = title;
        state_ = state.isEmpty() ? state : formatted("  (%@)", state);
        setText(title_ + state_);
    }

private:
    void paintEvent(QPaintEvent *) override
    {
        QFont bold = font();
        bold.setBold(true);
        const QFontMetrics metrics(bold);
        const int room = std::max(width() - fontMetrics().horizontalAdvance(state_), width() / 2);
        const QString title = metrics.elidedText(title_, Qt::ElideRight, room);
        const QRect rest = rect().adjusted(metrics.horizontalAdvance(title), 0, 0, 0);
        constexpr int flags = Qt::AlignVCenter | Qt::TextSingleLine;
        QPainter painter(this);
        painter.drawText(rest, flags, fontMetrics().elidedText(state_, Qt::ElideRight, rest.width() + 1));
        painter.setFont(bold);
        painter.drawText(rect(), flags, title);
    }

    QString title_, state_;
};

namespace
{

constexpr int leastCategoryWidth = 200;

/// The gear says that there is a menu; an arrow beside it would not fit.
class ActionButton : public QToolButton
{
    void paintEvent(QPaintEvent *) override
    {
        QStyleOptionToolButton option;
        initStyleOption(&option);
        option.features &= ~QStyleOptionToolButton::HasMenu;
        QStylePainter(this).drawComplexControl(QStyle::CC_ToolButton, option);
    }
};

QWidget *panelOf(QWidget *itsBar, QWidget *content)
{
    return widgetOf(column({itsBar, growing(content)}, 0));
}

QWidget *barOf(const QWidget *panel) { return panel->layout()->itemAt(0)->widget(); }

} // namespace

WorkspaceView::WorkspaceView(QWidget *toolButtons) : outline_(new QDockWidget(this))
{
    prepareForDocks(*this);
    setAcceptDrops(true);
    outline_->setObjectName("Outline");
    outline_->setTitleBarWidget(new QWidget);
    outline_->setFeatures(QDockWidget::NoDockWidgetFeatures);
    outline_->setWidget(makeCategoryPanel());
    outline_->setMinimumWidth(leastCategoryWidth);
    addDockWidget(Qt::LeftDockWidgetArea, outline_);
    setCentralWidget(makeWorkspacePanel(toolButtons));

    QWidget *left = barOf(outline_->widget()), *right = barOf(centralWidget());
    const int barHeight = std::max(left->sizeHint().height(), right->sizeHint().height());
    left->setMinimumHeight(barHeight);
    right->setMinimumHeight(barHeight);

    programming_ = new GroupPageController(*this, *this);
    categories_.emplace_back(programming_);
    auto *deviceTypes = new ControllersController(*this);
    categories_.emplace_back(deviceTypes);
    for (const auto &category : categories_) {
        categoryPopUp_->addItem(category->title());
        lists_->addWidget(category->listView());
    }
    // Whoever has just chosen a page has the focus in the outline, where the page's view isn't asked.
    const auto pageView = [this] {
        return dynamic_cast<PageView *>(pane_->findChild<QAbstractScrollArea *>());
    };
    for (const Command command : {Command::CopyPagePicture, Command::ResetPage})
        Commands::offer(
            this,
            {{command, [=] { Commands::perform(command, pageView()); },
              [=] { return pageView() ? Commands::state(command, pageView()) : CommandState{false}; }}});
    Commands::offer(this,
                    {{Command::Export, [this] { currentController_->doExportSelection(); },
                      [this] { return CommandState{currentController_->canExportCurrentSelection()}; }}});
    observations_.observe(ScratchpadControllerImport, [this](const Notification &import) {
        const auto items = import.info[ScratchpadControllerItemsKey].value<ProgrammingItems::Items>();
        if (items.empty())
            loadController(1);
        else
            programming_->showImported(items);
    });
    observations_.observe(UndoManagerDidReplay, [this, deviceTypes](const Notification &replay) {
        const auto targets = replay.info[UndoManagerTargetsKey].value<UndoManager::Targets>();
        const auto isOfTypes = [](const auto &each) { return as<DeviceTypesController>(each) != nullptr; };
        if (std::ranges::any_of(targets, isOfTypes)) {
            loadController(1);
            deviceTypes->selectReturned();
        } else {
            programming_->showReplayed(targets);
        }
    });
    loadController(0);
}

WorkspaceView::~WorkspaceView() { pane_->willBeReleased(); }

QWidget *WorkspaceView::makeCategoryPanel()
{
    categoryPopUp_ = new QComboBox;
    Widgets::setName(*categoryPopUp_, localized("Category"));
    categoryPopUp_->setFocusPolicy(Qt::TabFocus);
    connect(categoryPopUp_, &QComboBox::activated, this, &WorkspaceView::loadController);

    auto *actionButton = new ActionButton;
    actionMenu_ = new QMenu(actionButton);
    actionButton->setAccessibleName(localized("Actions"));
    actionButton->setIcon(Look::toolIcon("Sprocket"));
    actionButton->setIconSize({20, 20});
    actionButton->setAutoRaise(true);
    actionButton->setPopupMode(QToolButton::InstantPopup);
    actionButton->setMenu(actionMenu_);

    auto *listParent = new QWidget;
    lists_ = new QStackedLayout(listParent);
    return panelOf(bar({growing(categoryPopUp_), actionButton}), listParent);
}

QWidget *WorkspaceView::makeWorkspacePanel(QWidget *toolButtons)
{
    paneTitle_ = new PaneTitle;
    paneParent_ = widgetOf(column());
    return panelOf(bar({Space{edge - gap}, growing(paneTitle_), toolButtons}), paneParent_);
}

void WorkspaceView::loadController(int tag)
{
    if (size_t(tag) >= categories_.size() || categories_[size_t(tag)].get() == currentController_)
        return;
    if (currentController_)
        currentController_->resignCurrentController();
    currentController_ = categories_[size_t(tag)].get();
    categoryPopUp_->setCurrentIndex(tag);
    lists_->setCurrentIndex(tag);
    setFocusProxy(currentController_->listView());
    actionMenu_->clear();
    currentController_->fillActionMenu(*actionMenu_);
    currentController_->becomeCurrentController();
}

void WorkspaceView::showTopic(const CategoryController::Topic &topic, bool allowRepeats)
{
    if (pane_ && pane_->topic() == topic && !allowRepeats)
        return;
    CollectionWSController *old = pane_;
    const bool hadFocus = old && old->isAncestorOf(WorkingPlace::widget());
    if (old)
        old->willBeReleased();
    pane_ = CollectionWSController::controllerFor(topic);
    pane_->passOnDrop = std::bind_front(&GroupPageController::dropOnWindow, programming_);
    paneParent_->layout()->addWidget(pane_);
    if (hadFocus)
        currentController_->listView()->setFocus();
    if (old) {
        // A click or a drag on it may be what led here.
        old->hide();
        old->deleteLater();
    }
    // In its place at once: a page scrolls to where it stood, and a drop may follow in this same turn.
    pane_->show();
    paneParent_->layout()->activate();
    refreshPane();
    // After an undo has taken away what was shown, the outline goes on.
    const auto left = old ? as<CorvaneElement>(old->topic()) : nullptr;
    const bool hasGone = left && !left->rootGroup();
    if (hadFocus && !hasGone && pane_->focusProxy())
        pane_->setFocus(Qt::TabFocusReason); // so that what is typed replaces a name
    post(topic ? EditorControllerTopicAreaFilled : EditorControllerTopicAreaCleared);
}

void WorkspaceView::refreshPane()
{
    pane_->refreshViews();
    paneTitle_->display(pane_->title(), pane_->stateText());
}

void WorkspaceView::showEvent(QShowEvent *event)
{
    QMainWindow::showEvent(event);
    if (!event->spontaneous())
        setFocus();
}

bool WorkspaceView::event(QEvent *event)
{
    const QEvent::Type type = event->type();
    if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop)
        return QMainWindow::event(event);
    auto *drag = static_cast<QDropEvent *>(event);
    const QPoint place = drag->position().toPoint();
    const ItemTransfer::Content content = ItemTransfer::contentOf(*drag->mimeData());
    // Qt asks no more once the entry was refused, and a drag out of a palette enters there.
    if ((content != ItemTransfer::Blocks && content != ItemTransfer::Device) ||
        (type != QEvent::DragEnter && Dock::around(childAt(place)))) {
        drag->ignore();
        return true;
    }
    if (type == QEvent::Drop)
        programming_->dropOnWindow(*drag->mimeData(), mapToGlobal(place));
    drag->setDropAction(Qt::CopyAction);
    drag->accept();
    return true;
}

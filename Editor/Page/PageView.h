#pragma once

#include "Editor/Page/PageGestures.h"
#include "Platform/Timer.h"
#include "Programming/Tree/Workspace.h"

#include <QAbstractScrollArea>
#include <QElapsedTimer>
#include <QTimer>

class QDropEvent;
class QMenu;

/// The editing surface of a page with its scroll bars, as the page's pane holds it. It paints and passes
/// events on; what they do is up to PageEditor and PageGestures.
class PageView : public QAbstractScrollArea, private Workspace
{
public:
    explicit PageView(QWidget *parent = nullptr);
    ~PageView() override;

    /// Shows another page, or none. The page is the front page for as long as it is shown.
    void displayPage(const std::shared_ptr<ElementPage> &page);
    PageEditor &editor() { return editor_; }

    /// Takes blocks that were dropped elsewhere in the window: where the pointer is, on the screen, or else
    /// at the top left of the page. Answers whether there were any.
    bool doAcceptActionElementDrag(const QMimeData &dragged, const std::optional<QPoint> &globalPointer = {});

    /// No further than it takes to see them.
    void scrollToBlocks(const Blocks &blocks);

    /// Fills the menu of a contextual click at that point of the page.
    void fillContextMenu(QMenu &menu, const QPointF &point);

protected:
    bool viewportEvent(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void showToolTip(const QPoint &place);
    void setNeedsDisplayInRect(const QRectF &workspaceRect) override;
    void connectionChanged(const SingleConnection &connection) override;
    void elementChanged(const ActionElement &element) override;
    void setNeedsDisplay();
    void scheduleFrame();
    void showFrame();
    void drawOverlays(QPainter &painter, const QRect &area);
    void drawJoints(QPainter &painter, const Blocks &dragged);

    void offerCommands();
    void copy(bool picturesWholePage = false);
    void paste(const QMimeData &blocks);
    QPoint origin() const;
    void scrollTo(const QPoint &origin);
    void resizePage();
    /// Passes something on to the gestures, and redraws what they show.
    void gesture(const std::function<void()> &step);
    void autoScroll();
    void startDuplicationDrag();
    void setScrollingByDragging(bool isScrolling);

    PageEditor editor_;
    PageGestures gestures_{editor_};

    std::vector<QRect> dirtyRects_; ///< of the page
    bool isAllDirty_ = false;
    bool isSizeDirty_ = false;
    quint64 shownWiring_ = 0;
    QTimer frameTimer_;
    QElapsedTimer sinceFrame_;

    bool isScrollingByDragging_ = false; ///< the space bar is held
    std::optional<QPoint> handPoint_;    ///< the point of the page that the hand holds
    QPoint pointer_;                     ///< in the view, during a gesture
    Qt::KeyboardModifiers modifiers_;
    AutoScroll autoScroll_;
    Platform::Timer scrollTimer_;

    std::optional<PageDrop> drop_;
    quint64 dropNumber_ = 0;
    bool isDraggingDestination_ = false;
    Platform::Observations observations_;
};

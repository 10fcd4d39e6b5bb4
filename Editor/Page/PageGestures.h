#pragma once

#include "Editor/Page/PageEditor.h"

enum class PageMouseMode { None, SelectRect, MoveElements, DragWire, MoveNote, Duplicate };

/// What the mouse does on a page. Nothing is an edit before the button comes up. Points are the page's.
///
/// Ctrl picks single blocks, and while dragging turns snapping off; Shift adds to the selection; Alt or Meta
/// drags copies.
class PageGestures
{
public:
    explicit PageGestures(PageEditor &editor);

    void mouseDown(const QPointF &point, Qt::KeyboardModifiers modifiers, bool isDoubleClick = false);
    void mouseDragged(const QPointF &point, Qt::KeyboardModifiers modifiers);
    void mouseUp();
    /// Puts back what the gesture has moved.
    void cancelDrag();

    PageMouseMode mode() const { return mode_; }
    QPointF mouseDownPoint() const { return mouseDownPoint_; }
    /// Empty unless a rubber band is drawn.
    QRectF dragSelectRect() const { return dragSelectRect_; }
    std::optional<LooseWire> looseWire() const;
    /// Empty until the mouse moves them.
    Blocks movedBlocks() const;

private:
    void pressBlock(const std::shared_ptr<ActionElement> &block, Qt::KeyboardModifiers modifiers,
                    bool isDoubleClick);
    void startWire(const OutputConnection &output, const InputConnection *pulledFrom);
    QPointF placeFor(const QPointF &point, bool snaps) const;
    void dropBlocks();
    void dropWire();
    void end();

    PageEditor &editor_;
    PageMouseMode mode_ = PageMouseMode::None;
    QPointF mouseDownPoint_;
    std::optional<std::pair<QPointF, Qt::KeyboardModifiers>> lastStep_; ///< none before the mouse has moved
    std::optional<Placement> placement_;
    QPointF startLocation_; ///< of the primary block or the note

    QRectF dragSelectRect_;
    Blocks startSelection_;
    std::vector<std::pair<std::shared_ptr<ActionElement>, QPointF>> moved_; ///< and where they were
    std::shared_ptr<ElementNote> note_;

    /// An undo during the gesture may take a point from its block, so it is sought anew each time.
    struct PointOfBlock {
        std::shared_ptr<ActionElement> block;
        size_t index = 0;
    };
    PointOfBlock wireStart_, pulledFrom_;
    QPointF wireEnd_;
    Platform::Observations observations_;
};

/// Scrolls ever faster while the pointer is held outside the view.
class AutoScroll
{
public:
    static constexpr double interval = 1.0 / 30;

    /// How far the view goes in this tick.
    QPoint step(const QPointF &pointer, const QRectF &visibleRect, const QSizeF &pageSize);

private:
    static constexpr double slowest = 10;
    QPointF distance_{slowest, slowest};
};

#pragma once

#include "Editor/Page/PageDragMap.h"
#include "Editor/Pictures/PagePainter.h"

/// Where something that is being placed on a page may go, and what it snaps to. Worked out once for a
/// gesture.
class Placement
{
public:
    static constexpr double snapDistance = 24;

    /// Where blocks may lie with their points on those of other blocks.
    enum Meetings { AtFreePoints, AtAllPoints };

    /// For blocks, of this page or new ones. All points are locations of the first.
    static Placement ofBlocks(const Blocks &dragged, const ElementPage &page, const QSizeF &pageSize,
                              Meetings allowed);
    /// For blocks that come without a place of their own. There they join nothing, and no notes are covered.
    static Placement besideOthers(const Blocks &incoming, const ElementPage &page, const QSizeF &pageSize);
    /// Notes may cover blocks, but stay on the page. They snap to their home.
    static Placement ofNote(const ElementNote &note, const QSizeF &pageSize);
    /// Where a note that is just begun should stand: beside its block, or else clear of blocks and notes.
    static QPointF forNewNote(const ElementNote &note);
    /// For the end of a wire. A new one finds every input of another block, and takes the place of the wire
    /// there. One that was pulled off finds only free inputs and its own.
    static Placement ofWire(const OutputConnection &output, const InputConnection *pulledFrom,
                            const QSizeF &pageSize);

    QPointF closestAvailablePointToPoint(const QPointF &point) const
    {
        return map_.closestAvailablePointToPoint(point);
    }
    std::optional<QPointF> closestDragSnapPoint(const QPointF &point) const;
    QPointF closestGridPointToPoint(const QPointF &point) const;
    /// To a snap point nearby, or else to the grid.
    QPointF snapped(const QPointF &point) const;

private:
    explicit Placement(const QRectF &bounds) : map_(bounds) {}

    PageDragMap map_;
    std::vector<QPointF> snapPoints_;
};

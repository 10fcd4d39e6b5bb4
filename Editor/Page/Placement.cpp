#include "Editor/Page/Placement.h"

#include "Basics/CorvanePrefs.h"
#include "Editor/Pictures/BlockImages.h"
#include "Editor/Pictures/NoteBox.h"
#include "Programming/Notes/ElementNote.h"
#include "Programming/Page/ElementPage.h"

#include <cmath>
#include <unordered_set>

Placement Placement::ofBlocks(const Blocks &dragged, const ElementPage &page, const QSizeF &pageSize,
                              Meetings allowed)
{
    QRectF all;
    for (const auto &block : dragged)
        all |= block->elementBounds(true);
    const ActionElement &primary = *dragged.front();
    Placement placement({primary.elementBounds(true).topLeft() - all.topLeft(), pageSize - QSizeF(20, 20)});

    const std::unordered_set moving(dragged.begin(), dragged.end());
    const QPointF origin = primary.locationInWorkspace();
    for (const auto &fixed : page.elements()) {
        if (moving.contains(fixed))
            continue;
        for (const auto &block : dragged) {
            const auto meetings =
                fixed->availableDropPointsForDraggedElement(*block, origin, allowed == AtAllPoints);
            placement.map_.addUnavailableArea(fixed->unavailableDropAreaForDraggedElement(*block, origin),
                                              meetings);
            placement.snapPoints_.insert(placement.snapPoints_.end(), meetings.begin(), meetings.end());
        }
    }
    std::erase_if(placement.snapPoints_,
                  [&](const QPointF &point) { return !placement.map_.isAvailableDragPoint(point); });
    return placement;
}

Placement Placement::besideOthers(const Blocks &incoming, const ElementPage &page, const QSizeF &pageSize)
{
    const auto areasOf = [](const Blocks &blocks) {
        std::vector<QRectF> areas;
        for (const auto &block : blocks)
            for (const QRectF &area : {block->elementBounds(true), noteBoundsOf(*block)})
                if (!area.isEmpty())
                    areas.push_back(area);
        return areas;
    };
    const QPointF origin = incoming.front()->locationInWorkspace();
    const QRectF all = boundsOfChildren(incoming);
    // The page grows with them, however many they are.
    Placement placement({origin - all.topLeft(), pageSize + all.size()});
    const auto own = areasOf(incoming);
    for (const QRectF &taken : areasOf(page.elements()))
        for (const QRectF &area : own)
            placement.map_.addUnavailableArea(
                {taken.topLeft() - area.bottomRight() + origin, taken.size() + area.size()});
    return placement;
}

Placement Placement::ofNote(const ElementNote &note, const QSizeF &pageSize)
{
    const QSizeF size = NoteBox(note).noteBounds().size();
    Placement placement({QPointF(0, size.height() / 2), pageSize - size});
    placement.snapPoints_ = {note.originInWorkspace()};
    return placement;
}

QPointF Placement::forNewNote(const ElementNote &note)
{
    const auto block = note.element();
    const auto page = block ? block->page() : nullptr;
    if (!page)
        return note.originInWorkspace();
    // Most of it is still to be typed, so it gets the width of a block, and three lines. Of a long text the
    // beginning must do.
    ElementNote threeLines(block);
    threeLines.setProperties(
        {{"AttributedText",
          QVariant::fromValue(AttributedText("1\n2\n3", note.attributedText().runs().value(0).style))}});
    const QSizeF most(600, 400), typed = NoteBox(note).noteBounds().size().boundedTo(most);
    const QSizeF size =
        typed.expandedTo({BlockImages::width, NoteBox(threeLines).noteBounds().height()}).boundedTo(most);
    PageDragMap map({{0, size.height() / 2}, page->size().boundedTo({1e6, 1e6}) + size});
    const auto keepClearOf = [&](const QRectF &other, double height) {
        map.addUnavailableArea({other.topLeft() - QPointF(size.width(), height / 2),
                                other.size() + QSizeF(size.width(), height)});
    };
    for (const auto &each : page->elements()) {
        keepClearOf(each->elementBounds(true), size.height());
        // Beside blocks that touch, there is room for a line each.
        if (const QRectF other = noteBoundsOf(*each); !other.isEmpty())
            keepClearOf(other, typed.height());
    }
    return map.closestAvailablePointToPoint(note.originInWorkspace());
}

Placement Placement::ofWire(const OutputConnection &output, const InputConnection *pulledFrom,
                            const QSizeF &pageSize)
{
    Placement placement({QPointF(), pageSize});
    if (pulledFrom)
        placement.snapPoints_.push_back(pulledFrom->locationInWorkspace());
    const ConnectionController &points = *output.element().connectionController();
    for (const InputConnection *input :
         pulledFrom ? points.emptyInputsWithType(output.type()) : points.inputs())
        if (input->type() == output.type() && &input->element() != &output.element())
            placement.snapPoints_.push_back(input->locationInWorkspace());
    return placement;
}

std::optional<QPointF> Placement::closestDragSnapPoint(const QPointF &point) const
{
    const auto squaredDistance = [&](const QPointF &other) {
        return QPointF::dotProduct(other - point, other - point);
    };
    const auto closest = std::ranges::min_element(snapPoints_, {}, squaredDistance);
    if (closest == snapPoints_.end() || squaredDistance(*closest) > snapDistance * snapDistance)
        return std::nullopt;
    return *closest;
}

QPointF Placement::closestGridPointToPoint(const QPointF &point) const
{
    const CorvanePrefs &prefs = CorvanePrefs::sharedPrefs();
    if (!prefs.workspaceSnapToGrid)
        return point;
    const double h = prefs.workspaceHorizGrid, v = prefs.workspaceVertGrid;
    const QPointF nearest(std::floor(std::round(point.x() / h) * h),
                          std::floor(std::round(point.y() / v) * v));
    for (const QPointF &step : {QPointF(0, 0), QPointF(0, -v), QPointF(h, 0), QPointF(0, v), QPointF(-h, 0)})
        if (map_.isAvailableDragPoint(nearest + step))
            return nearest + step;
    return point;
}

QPointF Placement::snapped(const QPointF &point) const
{
    return closestDragSnapPoint(point).value_or(closestGridPointToPoint(point));
}

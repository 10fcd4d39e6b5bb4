#include "Editor/Page/PageDragMap.h"

#include <algorithm>
#include <cmath>

PageDragMap::PageDragMap(const QRectF &bounds)
{
    const QRectF map(0, 0, std::max(8.0, bounds.width()), std::max(8.0, bounds.height()));
    if (!bounds.isEmpty())
        free_ = (bounds & map).toRect();
}

void PageDragMap::addUnavailableArea(const QRectF &area, const std::vector<QPointF> &exceptingAvailablePoints)
{
    const QRect rect = (area & QRectF(free_)).toRect() & free_;
    if (rect.isEmpty())
        return;
    std::vector<QPoint> holes;
    for (const QPointF &point : exceptingAvailablePoints)
        if (isAvailableDragPoint(point) && rect.contains(point.toPoint()))
            holes.push_back(point.toPoint());

    const QPoint first = tileOf(rect.topLeft()), last = tileOf(rect.bottomRight());
    for (int row = first.y(); row <= last.y(); ++row)
        for (int column = first.x(); column <= last.x(); ++column) {
            Tile &tile = tiles_[{column, row}];
            if (tile.isFull)
                continue;
            const QRect part =
                rect.translated(-column * tileSize, -row * tileSize) & QRect(0, 0, tileSize, tileSize);
            const quint64 bits = ~quint64(0) >> (tileSize - part.width()) << part.left();
            for (int y = part.top(); y <= part.bottom(); ++y)
                tile.rows[y] |= bits;
            tile.isFull = std::ranges::all_of(tile.rows, [](quint64 each) { return !~each; });
        }
    for (const QPoint &hole : holes) {
        Tile &tile = tiles_[tileOf(hole)];
        tile.rows[hole.y() % tileSize] &= ~bitOf(hole);
        tile.isFull = false;
    }
}

bool PageDragMap::isAvailableDragPoint(const QPointF &point) const
{
    if (point.x() < 0 || point.y() < 0 || point.x() > free_.right() + 1 || point.y() > free_.bottom() + 1)
        return false;
    const QPoint rounded = point.toPoint();
    return stepsToFreePoint(rounded, {1, 0}, QRect(rounded, rounded) & free_).has_value();
}

std::optional<int> PageDragMap::stepsToFreePoint(const QPoint &from, const QPoint &step,
                                                 const QRect &within) const
{
    for (QPoint point = from; within.contains(point);) {
        const QPoint place = tileOf(point);
        const auto tile = tiles_.constFind(place);
        if (tile != tiles_.constEnd() && tile->isFull) {
            const int inTile = (step.x() ? point.x() : point.y()) % tileSize;
            point += step * (step.x() + step.y() > 0 ? tileSize - inTile : inTile + 1);
            continue;
        }
        for (; within.contains(point) && tileOf(point) == place; point += step)
            if (tile == tiles_.constEnd() || !(tile->rows[point.y() % tileSize] & bitOf(point)))
                return (point - from).manhattanLength();
    }
    return std::nullopt;
}

QPointF PageDragMap::closestAvailablePointToPoint(const QPointF &point) const
{
    if (free_.isEmpty() || isAvailableDragPoint(point))
        return point;
    const QPoint wanted = QPointF(std::clamp<double>(point.x(), free_.left(), free_.right()),
                                  std::clamp<double>(point.y(), free_.top(), free_.bottom()))
                              .toPoint();
    if (isAvailableDragPoint(wanted))
        return wanted;
    for (int k = 1;; ++k) {
        const QRect ring = QRect(wanted - QPoint(k, k), QSize(2 * k, 2 * k)) & free_;
        const QPoint bottom(wanted.x(), ring.bottom()), right(ring.right(), wanted.y());
        const QPoint top(wanted.x(), ring.top()), left(ring.left(), wanted.y());
        const std::pair<QPoint, QPoint> ways[] = {{bottom, {1, 0}}, {bottom, {-1, 0}}, {right, {0, -1}},
                                                  {right, {0, 1}},  {top, {1, 0}},     {top, {-1, 0}},
                                                  {left, {0, -1}},  {left, {0, 1}}};
        QPoint found;
        int fewest = INT_MAX;
        for (const auto &[from, step] : ways)
            if (const auto steps = stepsToFreePoint(from, step, ring); steps && *steps < fewest) {
                fewest = *steps;
                found = from + step * fewest;
            }
        if (fewest != INT_MAX)
            return found;
        if (ring == free_)
            return wanted;
    }
}

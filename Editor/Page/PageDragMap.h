#pragma once

#include <QHash>
#include <QRectF>

#include <array>
#include <optional>
#include <vector>

/// Which points of a page something may be put on. It takes room only for what is occupied, so that the size
/// of the page doesn't matter.
class PageDragMap
{
public:
    /// All is free within the bounds, as far as they lie within their own size from the page's corner.
    explicit PageDragMap(const QRectF &bounds);

    void addUnavailableArea(const QRectF &area, const std::vector<QPointF> &exceptingAvailablePoints = {});
    bool isAvailableDragPoint(const QPointF &point) const;
    /// A free point as it is. Otherwise the first free one on growing squares around it: below, right, above,
    /// left, each from the middle outward.
    QPointF closestAvailablePointToPoint(const QPointF &point) const;

private:
    static constexpr int tileSize = 64;
    struct Tile {
        std::array<quint64, tileSize> rows = {}; ///< a bit for each occupied point
        bool isFull = false;
    };
    static QPoint tileOf(const QPoint &point) { return {point.x() / tileSize, point.y() / tileSize}; }
    static quint64 bitOf(const QPoint &point) { return quint64(1) << point.x() % tileSize; }

    /// How many steps lead from the point to a free one within the area.
    std::optional<int> stepsToFreePoint(const QPoint &from, const QPoint &step, const QRect &within) const;

    QRect free_;
    QHash<QPoint, Tile> tiles_;
};

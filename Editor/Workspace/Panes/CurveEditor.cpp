#include "Editor/Workspace/Panes/CurveEditor.h"

#include <cmath>

namespace
{

constexpr double reach = 4;
/// How far a point may be dragged over the grid's edge before it is taken out. The curve's ends lie on the
/// edge.
constexpr double slack = 12;

QRectF grown(const QRectF &rect, double margin) { return rect.adjusted(-margin, -margin, margin, margin); }

} // namespace

QList<QPointF> CurveEditor::placesOf(const MouseAccelerationCurve &shown) const
{
    return shown.scaledPointsInRect(bounds, shownLimits);
}

QPointF CurveEditor::valueAt(QPointF place) const
{
    return MouseAccelerationCurve::unscalePoint(place, bounds, shownLimits);
}

CurveEditor::Hit CurveEditor::hitTest(QPointF place, Qt::KeyboardModifiers modifiers) const
{
    if (!grown(bounds, reach).contains(place))
        return {};
    const QList<QPointF> points = placesOf(curve);
    const auto distanceTo = [place](QPointF point) {
        return std::max(std::abs(point.x() - place.x()), std::abs(point.y() - place.y()));
    };
    const auto nearest = std::ranges::min_element(points, {}, distanceTo);
    if (nearest != points.end() && distanceTo(*nearest) <= reach) {
        const Mode mode = modifiers & Qt::ControlModifier                    ? ScaleVertically
                          : modifiers & (Qt::AltModifier | Qt::MetaModifier) ? ScaleHorizontally
                                                                             : Move;
        return {mode, nearest - points.begin()};
    }

    const auto isAbove = [place](QPointF point) { return std::abs(point.x() - place.x()) <= 1; };
    if (points.isEmpty() || !bounds.contains(place) || isAbove({}) || std::ranges::any_of(points, isAbove))
        return {};
    const qsizetype index = std::ranges::upper_bound(points, place.x(), {}, &QPointF::x) - points.begin();
    // Beyond the last point the curve goes on as it ended.
    const qsizetype end = std::min(index, points.size() - 1);
    const QPointF along = points[end] - points.value(end - 1), off = place - points[end];
    const double distance =
        std::abs(along.x() * off.y() - along.y() * off.x()) / std::hypot(along.x(), along.y());
    return along.x() != 0 && distance < reach ? Hit{Insert, index} : Hit{};
}

void CurveEditor::press(QPointF place, Qt::KeyboardModifiers modifiers)
{
    beforePress_ = curve;
    drag_ = hitTest(place, modifiers);
    if (drag_.mode == Insert) {
        curve.insertPoint(valueAt(place), drag_.index);
        drag_.mode = Move;
    }
    reference_ = curve;
    pressed_ = place;
    hasMoved_ = false;
}

/// The point keeps its distance from the pointer, so that a click beside it moves nothing.
void CurveEditor::drag(QPointF place)
{
    hasMoved_ |= place != pressed_;
    if (!isDragging() || !hasMoved_)
        return;
    place += placesOf(reference_)[drag_.index] - pressed_;
    drag_.mode == Move ? move(place) : scale(place);
}

void CurveEditor::move(QPointF place)
{
    const QList<QPointF> points = placesOf(reference_);
    const qsizetype index = drag_.index;
    const bool isFirst = index == 0, isLast = index == points.size() - 1;
    curve = reference_;
    curve.removePointAtIndex(index);
    if (!grown(bounds, slack).contains(place) || (!isFirst && place.x() < points[index - 1].x()) ||
        (!isLast && place.x() > points[index + 1].x()))
        return;
    // Two points on one x would be a jump in the pointer's speed.
    const double own = points[index].x();
    const double left = std::min(points.value(index - 1).x() + 1, own);
    const double right = std::max(isLast ? bounds.right() : points[index + 1].x() - 1, own);
    curve.insertPoint(
        valueAt({std::clamp(place.x(), left, right), std::clamp(place.y(), bounds.top(), bounds.bottom())}),
        index);
}

void CurveEditor::scale(QPointF place)
{
    const bool isVertical = drag_.mode == ScaleVertically;
    const QPointF from = reference_.pointAtIndex(drag_.index), to = valueAt(place);
    const double ratio = isVertical ? to.y() / from.y() : to.x() / from.x();
    if (!std::isfinite(ratio) || ratio <= 0)
        return;
    curve = reference_;
    curve.scalePointsBy(isVertical ? QSizeF(1, ratio) : QSizeF(ratio, 1));
    if (isVertical)
        return;

    // Points are crowded at the origin, or at the limit. Those that were nearer to each other before stay so.
    const auto gapBefore = [&](qsizetype index) {
        return std::min(shownLimits.width() / bounds.width(),
                        reference_.pointAtIndex(index).x() - reference_.pointAtIndex(index - 1).x());
    };
    QList<QPointF> points = curve.points();
    for (qsizetype i = 0; i < points.size(); ++i)
        points[i].setX(std::max(points[i].x(), points.value(i - 1).x() + gapBefore(i)));
    double limit = MouseAccelerationCurve::limits.width();
    for (qsizetype i = points.size() - 1; i >= 0; --i) {
        points[i].setX(std::min(points[i].x(), limit));
        limit = points[i].x() - gapBefore(i);
    }
    curve.setCurvePoints(points);
}

bool CurveEditor::release()
{
    if (std::exchange(drag_, {}).mode == None)
        return false;
    if (curve.points().isEmpty())
        curve.insertPoint({1, 1}, 0);
    return curve != beforePress_;
}

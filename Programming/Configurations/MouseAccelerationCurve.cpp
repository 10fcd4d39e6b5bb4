#include "Programming/Configurations/MouseAccelerationCurve.h"

#include "Output/Driver/DriverMaps.h"
#include "Peribus/MouseAcceleration.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/Values.h"

#include <algorithm>
#include <cmath>

using namespace Platform;

namespace
{

QPointF withinLimits(double x, double y)
{
    constexpr QSizeF limits = MouseAccelerationCurve::limits;
    return {std::clamp(x, 0.0, limits.width()), std::clamp(y, 0.0, limits.height())};
}

QPointF mapped(QPointF point, const QRectF &from, const QRectF &to)
{
    return {to.x() + (point.x() - from.x()) * to.width() / from.width(),
            to.y() + (point.y() - from.y()) * to.height() / from.height()};
}

} // namespace

MouseAccelerationCurve MouseAccelerationCurve::withStandardScaleIndex(int index)
{
    index = std::clamp(index, 0, standardCount - 1);
    // Slow moves stay as they are. The gain rises with the speed, so that the steepest curve ends at the top.
    constexpr double unchanged = DriverMaps::countsPerInch / DriverMaps::pointsPerInch;
    constexpr double mostGain = limits.height() / limits.width() / unchanged;
    const double share =
        double(hidMouseAccelerationValues[size_t(index)]) / hidMouseAccelerationValues.back();

    MouseAccelerationCurve curve;
    curve.type_ = FirstStandard + index;
    for (const double x : {0.5, 1.0, 2.0, 4.0, 8.0, 16.0, 28.0, 40.0})
        curve.points_ << withinLimits(x, x * unchanged *
                                             (1 + (mostGain - 1) * share * std::sqrt(x / limits.width())));
    return curve;
}

std::optional<MouseAccelerationCurve> MouseAccelerationCurve::withDictionary(const QVariant &value)
{
    const QVariant points = value.toMap().value("Points");
    if (!isArray(points))
        return {};
    MouseAccelerationCurve curve;
    for (const QVariant &point : points.toList()) {
        const auto x = doubleValue(point.toList().value(0)), y = doubleValue(point.toList().value(1));
        if (!x || !y || !std::isfinite(*x) || !std::isfinite(*y))
            return {};
        curve.points_ << withinLimits(*x, *y);
    }
    std::ranges::stable_sort(curve.points_, {}, &QPointF::x);
    const int type = intValue(value.toMap().value("Type")).value_or(Custom);
    curve.type_ = type >= FirstStandard && type < FirstStandard + standardCount ? type : Custom;
    return curve;
}

QVariantMap MouseAccelerationCurve::dictRepresentation() const
{
    QVariantList points;
    for (const QPointF &point : points_)
        points << QVariant(QVariantList{point.x(), point.y()});
    return {{"Type", type_}, {"Points", points}};
}

void MouseAccelerationCurve::setCurvePoints(const QList<QPointF> &points)
{
    points_ = points;
    type_ = Custom;
}

void MouseAccelerationCurve::insertPoint(QPointF point, qsizetype atIndex)
{
    if (atIndex < 0 || atIndex > points_.size()) {
        logFailed("inIndex <= self.points.count", QString::number(atIndex));
        return;
    }
    points_.insert(atIndex, point);
    type_ = Custom;
}

void MouseAccelerationCurve::removePointAtIndex(qsizetype index)
{
    if (index < 0 || index >= points_.size()) {
        logFailed("inIndex < self.points.count", QString::number(index));
        return;
    }
    points_.removeAt(index);
    type_ = Custom;
}

void MouseAccelerationCurve::scalePointsBy(QSizeF factors)
{
    for (QPointF &point : points_)
        point = withinLimits(point.x() * factors.width(), point.y() * factors.height());
    type_ = Custom;
}

QList<QPointF> MouseAccelerationCurve::scaledPointsInRect(const QRectF &rect, const QRectF &shownLimits) const
{
    QList<QPointF> scaled;
    for (const QPointF &point : points_)
        scaled << mapped(point, shownLimits, rect);
    return scaled;
}

QPointF MouseAccelerationCurve::unscalePoint(QPointF point, const QRectF &rect, const QRectF &shownLimits)
{
    return mapped(point, rect, shownLimits);
}

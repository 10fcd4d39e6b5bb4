#pragma once

#include <QList>
#include <QRectF>
#include <QVariant>

#include <optional>

/// How fast the pointer moves (y) for a speed of the hand (x). The curve starts at the origin and goes on
/// beyond its last point as it ended.
class MouseAccelerationCurve
{
public:
    static constexpr QSizeF limits{40, 1000};
    static constexpr int standardCount = 10;
    enum Type { Custom = 0, FirstStandard = 4 };

    /// From 0, which is no acceleration, to 9.
    static MouseAccelerationCurve withStandardScaleIndex(int index);
    /// Nothing when the value is no curve.
    static std::optional<MouseAccelerationCurve> withDictionary(const QVariant &value);
    QVariantMap dictRepresentation() const;
    bool operator==(const MouseAccelerationCurve &) const = default;

    /// `Custom` after any edit; standard curves count from `FirstStandard`.
    int type() const { return type_; }
    /// By rising x.
    const QList<QPointF> &points() const { return points_; }
    QPointF pointAtIndex(qsizetype index) const { return points_.value(index); }

    void setCurvePoints(const QList<QPointF> &points);
    void insertPoint(QPointF point, qsizetype atIndex);
    void removePointAtIndex(qsizetype index);
    void scalePointsBy(QSizeF factors);

    /// Between the curve's own values, of which the limits are shown, and the rectangle that shows them.
    QList<QPointF> scaledPointsInRect(const QRectF &rect, const QRectF &shownLimits) const;
    static QPointF unscalePoint(QPointF point, const QRectF &rect, const QRectF &shownLimits);

private:
    int type_ = Custom;
    QList<QPointF> points_;
};

#pragma once

#include "Programming/Configurations/MouseAccelerationCurve.h"

/// What the mouse does to an acceleration curve. Places are in the points of the grid, whose y runs upwards.
class CurveEditor
{
public:
    enum Mode { None, Move, Insert, ScaleVertically, ScaleHorizontally };
    struct Hit {
        Mode mode = None;
        qsizetype index = 0;
    };

    MouseAccelerationCurve curve;
    QRectF bounds;
    QRectF shownLimits; ///< the curve's values that fill the bounds

    Hit hitTest(QPointF place, Qt::KeyboardModifiers modifiers) const;
    bool isDragging() const { return drag_.mode != None; }
    void press(QPointF place, Qt::KeyboardModifiers modifiers);
    void drag(QPointF place);
    /// Answers whether the curve has changed since the press.
    bool release();

private:
    QList<QPointF> placesOf(const MouseAccelerationCurve &shown) const;
    QPointF valueAt(QPointF place) const;
    void move(QPointF place);
    void scale(QPointF place);

    Hit drag_;
    MouseAccelerationCurve beforePress_;
    MouseAccelerationCurve reference_; ///< with the point that the press has inserted
    QPointF pressed_;
    bool hasMoved_ = false;
};

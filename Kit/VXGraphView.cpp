#include "Kit/VXGraphView.h"

#include "Kit/Drawing.h"
#include "Kit/Look.h"

#include <QPainter>

#include <cmath>

VXGraphView::Steps VXGraphView::stepsFor(double length, double maximum)
{
    const double span = maximum / (length / 100);
    const auto nearest = [span](double multiple) { return std::floor(span / multiple + 0.5) * multiple; };
    const auto error = [&](double unit) { return std::abs(100 - length * unit / maximum); };
    double unit = nearest(span < 1 ? 1 : 2);
    // A rounder number wins as long as it is near enough.
    for (const double multiple : {4, 5, 10})
        if (const double rounder = nearest(multiple);
            span >= multiple / 2 && (error(rounder) < 25 || error(rounder) <= error(unit)))
            unit = rounder;
    unit = std::max(unit, 1.0);
    return {unit, std::remainder(unit, 5) < std::remainder(unit, 4) ? 5 : 4};
}

VXGraphView::VXGraphView() { setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding); }

void VXGraphView::setMaximumValues(const QSizeF &maximum)
{
    maximum_ = maximum;
    update();
}

QFont VXGraphView::labelFont() const { return Drawing::font(10); }

/// The margins don't depend on the numbers, so that the grid stands still while it is zoomed.
QRect VXGraphView::gridRect() const
{
    const QFontMetrics metrics(labelFont());
    return rect().adjusted(metrics.horizontalAdvance("0000") + 8, 6, -8, -metrics.height() - 4);
}

QTransform VXGraphView::gridTransform() const
{
    const QRectF grid = gridRect();
    return QTransform::fromTranslate(grid.left(), grid.bottom()).scale(1, -1);
}

void VXGraphView::paintEvent(QPaintEvent *)
{
    const QRect grid = gridRect();
    if (grid.isEmpty() || maximum_.isEmpty())
        return;
    QPainter painter(this);
    painter.fillRect(grid, Look::color("AccelerationGrid/BackgroundColor"));
    painter.setFont(labelFont());
    painter.setPen(Look::text(72));
    for (const bool isX : {true, false}) {
        const double length = isX ? grid.width() : grid.height();
        const double maximum = isX ? maximum_.width() : maximum_.height();
        const auto [unit, divisions] = stepsFor(length, maximum);
        for (int line = 0; unit * line / divisions <= maximum; ++line) {
            const double value = unit * line / divisions;
            const int offset = qRound(value * (length - 1) / maximum);
            const int x = grid.left() + offset, y = grid.bottom() - offset;
            const bool isMajor = line % divisions == 0;
            painter.fillRect(
                isX ? QRect(x, grid.top(), 1, grid.height()) : QRect(grid.left(), y, grid.width(), 1),
                Look::color(isMajor ? "AccelerationGrid/MajorAxisColor" : "AccelerationGrid/MinorAxisColor"));
            if (isMajor)
                painter.drawText(isX ? QRect(x - 30, grid.bottom() + 3, 61, height() - grid.bottom() - 3)
                                     : QRect(0, y - 10, grid.left() - 5, 21),
                                 isX ? Qt::AlignCenter : Qt::AlignRight | Qt::AlignVCenter,
                                 QString::number(value));
        }
    }
    painter.setPen(Look::color("AccelerationGrid/BorderColor"));
    painter.drawRect(grid.adjusted(0, 0, -1, -1));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setTransform(gridTransform());
    drawContent(painter);
}

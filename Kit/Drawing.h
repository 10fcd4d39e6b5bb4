#pragma once

#include <QColor>
#include <QFont>
#include <QImage>

#include <functional>

class Color;
class QPainter;

/// What the pictures of blocks, values and notes are made with.
namespace Drawing
{

/// A picture of so many points, in the pixels of a screen with that scale.
QImage picture(const QSizeF &size, qreal scale, const std::function<void(QPainter &)> &paint);
/// The picture that is kept under the key, or a new one. They are dropped when the look changes.
QImage cached(const QString &key, qreal scale, const std::function<QImage()> &make);

/// The picture's shape in one colour, blurred by so many points.
QImage shadowOf(const QImage &image, const QColor &color, double blur);
/// The soft dark ground that light letters stand on.
void drawHaloOf(QPainter &painter, const QImage &letters);
/// From the first colour at the rectangle's upper edge to the second at its lower one.
QBrush gradient(const QRectF &rect, const QColor &top, const QColor &bottom);

/// The desktop's family in fixed pixels.
QFont font(int pixels);
QColor colorOf(const Color &color);

} // namespace Drawing

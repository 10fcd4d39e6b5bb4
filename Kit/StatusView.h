#pragma once

#include <QString>

class QPainter;
class QRect;

namespace StatusView
{

/// A short text on a rounded plate in the middle of the rectangle, for lists and panes that have nothing to
/// show.
void drawStatus(QPainter &painter, const QString &status, const QRect &rect);

} // namespace StatusView

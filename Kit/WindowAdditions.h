#pragma once

#include <QRect>

class QScreen;
class QWidget;

/// Where a window of that size draws the eye on that screen: in the middle, above the centre.
QPoint alertPosition(const QSize &window, const QRect &screen);
void moveToAlertPositionOnScreen(QWidget &window, const QScreen *screen);

#pragma once

#include <QKeySequence>
#include <QList>
#include <QRect>

class QByteArray;
class QScreen;
class QWidget;

/// Where a window of that size draws the eye on that screen: in the middle, above the centre.
QPoint alertPosition(const QSize &window, const QRect &screen);
void moveToAlertPositionOnScreen(QWidget &window, const QScreen *screen);

/// The frame itself where the screens show all of it, else the nearest one that fits into one of them.
QRect fittedToScreens(const QRect &frame, const QList<QRect> &screens);
/// These two are for a window that is not shown yet, and leave no part of it outside the screens.
/// The place has the corner of its frame, and the size within that.
void placeWindow(QWidget &window, const QRect &place);
/// Takes the place that `QWidget::saveGeometry` has kept. Answers false where there is none for this screen.
bool restoreWindow(QWidget &window, const QByteArray &saved);
/// What `QWidget::saveGeometry` keeps of a maximized window, with the place that it had before.
QByteArray savedWithPlaceBefore(const QWidget &window, const QRect &placeBefore);

/// For a window that keeps its place itself. At a login a window manager puts back what it takes for the
/// windows of the last session; those of one program look alike to it, and it mixes them up.
void keepFromSession(QWidget &window);

/// Shows it, and asks for the keyboard. A tool window that has no place yet gets one as an alert does.
void bringToFront(QWidget &window);
/// For a window of the main window's when one that it has opened closes: some window managers then give the
/// keyboard to the main window. An alert that is open by then gets it instead.
void takeKeyboardBack(QWidget &window);

/// For a window that has grown.
void keepOnScreens(QWidget &window);

void closeByKeys(QWidget &window, const QList<QKeySequence> &keys);

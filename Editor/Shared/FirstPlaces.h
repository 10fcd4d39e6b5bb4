#pragma once

#include <QRect>

/// Where windows open that have no place of their own yet: the corner of the frame, and the size within it.
/// Inspector and palette stand at the right of the main window, side by side or, on a narrow screen, one
/// above the other. `room` is the screen's.
namespace FirstPlaces
{

QRect mainWindow(const QRect &room);
QRect inspector(const QRect &room, const QRect &mainFrame);
QRect palette(const QRect &room, const QRect &mainFrame);
/// At the left or the right of another window, where there is more room.
QRect beside(const QRect &room, const QRect &frame, const QSize &size);

} // namespace FirstPlaces

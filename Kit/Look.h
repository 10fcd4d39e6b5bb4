#pragma once

#include "Platform/Notifications.h"

#include <QColor>
#include <QIcon>

/// Colours and icons that follow the desktop's palette.
namespace Look
{

/// Posted when the palette or the font has changed. Whoever keeps pictures made with them drops these.
extern const Platform::NotificationName Changed;

/// Chooses the style and starts to follow the palette. Once, after the application object was made.
void install();

bool isDark();
/// A colour of the look's table, such as "BuildingBlockGrid/MajorGridline" or "Status/Red".
QColor color(const char *name);
/// The palette's colour for text at an opacity in percent.
QColor text(int percent);

/// The drawing Resources/Icons/<name>.svg, 20 x 20, tinted as lists and tool buttons show it, also when it is
/// selected or disabled. Lists show only the middle 16 x 16 of the drawing.
QIcon toolIcon(const QString &name);
QIcon listIcon(const QString &name);
/// The program's own, as in the desktop's menu: in colours that show on dark and on light title bars.
QIcon programIcon();
/// The whole drawing in one colour, so many points wide and high, in the pixels of a screen with that scale.
QPixmap tintedIcon(const QString &name, const QColor &color, int size, qreal scale);

} // namespace Look

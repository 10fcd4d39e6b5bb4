#pragma once

class QWidget;

namespace WorkingPlace
{

/// What the commands of the menu bar are for: the widget with the focus or, while that is in a menu, in the
/// status bar or in a palette, the one before. May be null.
QWidget *widget();
/// What had the focus last in the main window outside docks, menus and status bar. It may be hidden by now,
/// or null.
QWidget *besideDocks();

} // namespace WorkingPlace

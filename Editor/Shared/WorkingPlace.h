#pragma once

class QWidget;

namespace WorkingPlace
{

/// What the commands of the menu bar are for: the widget with the focus or, while that is in a menu, in the
/// status bar or in a palette, the one before. May be null.
QWidget *widget();

} // namespace WorkingPlace

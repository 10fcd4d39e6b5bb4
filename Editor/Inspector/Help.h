#pragma once

#include "Editor/Inspector/Panels/Panels.h"

class QWidget;

namespace HelpLocalizer
{
/// A null text for a number that has none.
QString stringWithIndex(qint64 index);
} // namespace HelpLocalizer

namespace Inspector
{

struct HelpTopic {
    QString anchor, title, content;
};
/// The one that the objects share. Without one, all its texts are empty.
HelpTopic helpFor(const Elements &elements);

/// Shows all topics in one window, which belongs to the main window, from that anchor on.
void openHelpBook(const QString &anchor, QWidget *mainWindow);

} // namespace Inspector

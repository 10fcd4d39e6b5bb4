#pragma once

#include <QStringList>

class QMenu;
class QWidget;

/// The ways in which export files get to the editor.
namespace ImportCommands
{

void offer(QWidget *mainWindow);
/// An import window for each file that has none yet.
void openScratchpads(const QStringList &paths, QWidget *mainWindow);
/// A submenu that imports the folder's files named like "Example 3 - Rapid Fire.gantx", if there are any.
void addExamplesMenu(QMenu &parent, const QString &folder);

} // namespace ImportCommands

#pragma once

#include <QWidget>

/// All of the main window between its menu bar and its status bar: the category with its outline at the left,
/// the pane of what is selected there at the right.
class WorkspaceView : public QWidget
{
public:
    /// The tool buttons stand above the pane, at the right of its title.
    explicit WorkspaceView(QWidget *toolButtons, QWidget *parent = nullptr);
};

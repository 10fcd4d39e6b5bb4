#pragma once

class QMenuBar;
class QWidget;

void fillMenuBar(QMenuBar &menuBar);
/// The row of buttons above the pane.
QWidget *makeToolButtons();

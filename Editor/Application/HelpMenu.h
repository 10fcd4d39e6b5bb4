#pragma once

class QWidget;

/// The help book, the acknowledgements and the maker's pages.
void offerHelpCommands(QWidget *mainWindow);

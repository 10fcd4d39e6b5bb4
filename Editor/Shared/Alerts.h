#pragma once

#include <QString>

class QMessageBox;
class QWidget;

/// An alert above that window, or with none above the main window. It is deleted when it closes.
QMessageBox *makeAlert(const QString &message, const QString &information, QWidget *window = nullptr);
/// Tells of something that went wrong, without waiting for the user.
void showAlert(const QString &message, const QString &information, QWidget *window = nullptr);

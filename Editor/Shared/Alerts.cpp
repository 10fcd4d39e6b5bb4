#include "Editor/Shared/Alerts.h"

#include <QApplication>
#include <QMainWindow>
#include <QMessageBox>

static QWidget *mainWindow()
{
    for (QWidget *window : QApplication::topLevelWidgets())
        if (qobject_cast<QMainWindow *>(window))
            return window;
    return nullptr;
}

QMessageBox *makeAlert(const QString &message, const QString &information, QWidget *window)
{
    auto *alert =
        new QMessageBox(QMessageBox::Warning, "Gantrix", message, {}, window ? window : mainWindow());
    alert->setTextFormat(Qt::PlainText);
    alert->setInformativeText(information);
    alert->setAttribute(Qt::WA_DeleteOnClose);
    return alert;
}

void showAlert(const QString &message, const QString &information, QWidget *window)
{
    makeAlert(message, information, window)->open();
}

#include "Editor/Shared/DialogFocus.h"

#include <QApplication>
#include <QDialog>
#include <QWindow>

#include <algorithm>
#include <ranges>

/// After that it is the user who has chosen another window.
constexpr int millisecondsForWindowManager = 500;

DialogFocus::DialogFocus(QObject *parent) : QObject(parent)
{
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &DialogFocus::follow);
}

bool DialogFocus::eventFilter(QObject *watched, QEvent *event)
{
    if ((event->type() == QEvent::Show || event->type() == QEvent::Hide) && !event->spontaneous())
        if (auto *dialog = qobject_cast<QDialog *>(watched); dialog && dialog->isWindow())
            event->type() == QEvent::Show ? opened(dialog) : closed(dialog);
    return false;
}

void DialogFocus::opened(QDialog *dialog)
{
    // One that follows another at once belongs to the same interruption. And a command of the main window's
    // menu may concern what stands in a tool window.
    QWidget *from = back_ && !patience_.hasExpired() ? back_.data() : QApplication::activeWindow();
    if (QWidget *parent = dialog->parentWidget(); parent && parent->window()->windowType() == Qt::Tool)
        from = parent->window();
    open_.push_back({dialog, from});
    back_ = nullptr;
}

void DialogFocus::closed(const QDialog *dialog)
{
    const auto closed = std::ranges::find(open_, dialog, &Open::dialog);
    if (closed == open_.end())
        return;
    if (closed->from && closed->from->isVisible()) {
        back_ = closed->from;
        patience_.setRemainingTime(millisecondsForWindowManager);
    }
    open_.erase(closed);
}

void DialogFocus::follow(const QWindow *focus)
{
    if (!focus || !focus->isVisible()) // a dialog may hear that it has the keyboard when it has closed
        return;
    const QPointer back = std::exchange(back_, nullptr);
    if (QDialog *dialog = dialogAbove(focus))
        dialog->activateWindow();
    else if (back && back->isVisible() && back->windowHandle() != focus && !patience_.hasExpired())
        back->activateWindow();
}

/// The one that keeps the window from taking any key.
QDialog *DialogFocus::dialogAbove(const QWindow *window) const
{
    for (const Open &each : open_ | std::views::reverse) {
        const QWidget *below = each.dialog && each.dialog->isModal() ? each.dialog->parentWidget() : nullptr;
        for (; below; below = below->parentWidget())
            if (below->windowHandle() == window)
                return each.dialog;
    }
    return nullptr;
}

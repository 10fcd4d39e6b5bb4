#include "Editor/Shared/RolledUpWindows.h"

#include "Editor/Shared/EditorNotifications.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Machine.h"

#include <QApplication>
#include <QEvent>
#include <QWidget>
#include <QWindow>

static constexpr double secondsToSettle = 0.3;
static constexpr double secondsToTell = 0.05; ///< that a window is open

RolledUpWindows::RolledUpWindows()
{
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this] {
        if (!QApplication::activePopupWidget())
            leaveSoon();
    });
    observations_.observe(CorvaneDidBecomeActiveNotification,
                          [this](const Platform::Notification &) { leaveSoon(); });
}

/// Soon, since a window manager may hold the keyboard only while it moves a window. Where the keyboard
/// follows the pointer, this may only rest on the title bar, which must not cover another program.
void RolledUpWindows::leaveSoon()
{
    timer_.startOnce(Platform::now() + secondsToSettle, [this] {
        QWidget *front = windowInFront();
        if (!front || front->windowType() != Qt::Tool || !front->parentWidget() || !isRolledUp(*front))
            return;
        left_ = front;
        giveKeyboard(*front->parentWidget());
    });
}

/// The user may have been typing there, and the next Backspace would delete a block.
bool RolledUpWindows::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress)
        left_.clear();
    if (event->type() == QEvent::Expose && left_ && watched == left_->windowHandle())
        timer_.startOnce(Platform::now() + secondsToTell, [this] {
            if (left_ && !isRolledUp(*left_) && windowInFront() == left_->parentWidget())
                giveKeyboard(*std::exchange(left_, {}));
        });
    return false;
}

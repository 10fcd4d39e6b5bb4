#include "Editor/Shared/WorkingPlace.h"

#include "Editor/Shared/EditorNotifications.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Machine.h"

#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>
#include <QWindow>

/// Most window managers give a window the keyboard just before they pass on the click on it.
static constexpr double secondsForClick = 0.05;
static constexpr double secondsToPassItOn = 0.3;
static constexpr double secondsForPointer = 0.3; ///< to move on in the window that it has come to

/// The one that keeps the window from taking any key.
static QDialog *dialogAbove(const QWidget &window)
{
    QDialog *last = nullptr;
    for (QDialog *dialog : window.findChildren<QDialog *>())
        if (dialog->isVisible() && dialog->isModal())
            last = dialog;
    return last;
}

WorkingPlace::WorkingPlace() : QObject(qApp)
{
    qApp->installEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &WorkingPlace::followKeyboard);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        const auto *menuBar = qobject_cast<QMenuBar *>(now);
        if (!menuBar && now && qobject_cast<QMainWindow *>(now->window()))
            beforeMenuBar_ = now;
        // It would keep the focus where the keyboard had gone to another window before it gave that back.
        else if (menuBar && !menuBar->activeAction() && beforeMenuBar_)
            beforeMenuBar_->setFocus();
    });
    observations_.observe(CorvaneDidBecomeActiveNotification, [this](const Platform::Notification &) {
        isOurTurn_ = true;
        pointer_ = QCursor::pos();
        leaveTitleBarSoon();
    });
}

WorkingPlace &WorkingPlace::shared()
{
    static auto &shared = *new WorkingPlace;
    return shared;
}

QWidget *WorkingPlace::widget()
{
    QWidget *window = shared().window();
    if (!window)
        window = QApplication::activeWindow();
    QWidget *focus = window ? focusIn(*window) : nullptr;
    return focus ? focus : window;
}

QWidget *WorkingPlace::focusIn(const QWidget &window)
{
    QWidget *focus = window.focusWidget();
    return qobject_cast<QMenuBar *>(focus) ? shared().beforeMenuBar_.data() : focus;
}

void WorkingPlace::moveTo(QWidget &window)
{
    unroll(window);
    shared().take(&window);
    window.show();
    window.raise();
    window.activateWindow();
}

void WorkingPlace::choose(QWidget &widget)
{
    widget.setFocus(Qt::MouseFocusReason);
    shared().take(widget.window());
}

QWidget *WorkingPlace::window() const
{
    const auto shown =
        std::ranges::find_if(windows_, [](QWidget *each) { return each && each->isVisible(); });
    return shown == windows_.end() ? nullptr : shown->data();
}

bool WorkingPlace::eventFilter(QObject *watched, QEvent *event)
{
    comeBackWhenUnrolled(*watched, event->type());
    if (watched->isWindowType() && return_.isValid())
        return bringsKey(*watched, *event);
    auto *widget = watched->isWidgetType() ? static_cast<QWidget *>(watched) : nullptr;
    if (!widget)
        return false;
    if (event->type() == QEvent::MouseButtonPress) {
        followClick(*widget);
    } else if (event->type() == QEvent::Show && !event->spontaneous()) {
        if (qobject_cast<QDialog *>(widget) && !widget->testAttribute(Qt::WA_ShowWithoutActivating))
            take(widget);
    } else if (event->type() == QEvent::Hide && !event->spontaneous()) {
        if (isOurTurn_ && qobject_cast<QMenu *>(widget))
            takeBackSoon();
        isOurTurn_ |= !windows_.empty() && widget == windows_.front();
    }
    return false;
}

/// The user sees the place and types on, though the keyboard is still on its way there.
bool WorkingPlace::bringsKey(const QObject &window, QEvent &event) const
{
    const QEvent::Type type = event.type();
    const bool isKey =
        type == QEvent::KeyPress || type == QEvent::KeyRelease || type == QEvent::ShortcutOverride;
    QWindow *place = this->window() ? this->window()->windowHandle() : nullptr;
    if (!isKey || !place || place == &window || QApplication::activePopupWidget())
        return false;
    QCoreApplication::sendEvent(place, &event);
    return true;
}

void WorkingPlace::followKeyboard()
{
    if (QApplication::activePopupWidget()) // until that closes, Qt knows no other active window
        return;
    QWidget *active = QApplication::activeWindow();
    if (!active) // a window manager may hold the keyboard only while it moves a window
        return leaveTitleBarSoon();
    if (QDialog *dialog = dialogAbove(*active)) {
        take(dialog);
        takeBackSoon();
    } else if (active->isVisible()) { // one that has closed may hear late that it has the keyboard
        if (isOurTurn_ && active != window() && window() && window()->windowType() != Qt::Window)
            return takeBackSoon();
        const bool isNew = windows_.empty() || active != windows_.front();
        take(active);
        if (isNew)
            arrival_ = Platform::now();
    }
}

void WorkingPlace::followClick(QWidget &clicked)
{
    if (clicked.window()->windowType() == Qt::Popup)
        return;
    return_.invalidate();
    if (!qobject_cast<QMenuBar *>(&clicked)) {
        take(clicked.window());
        isOurTurn_ = false; // though the click may come before the keyboard
        return;
    }
    // The menu bar is there for all windows.
    if (arrival_ && Platform::now() - *arrival_ < secondsToPassItOn && windows_.size() > 1)
        std::swap(windows_[0], windows_[1]);
    isOurTurn_ = clicked.window() != window();
}

void WorkingPlace::take(QWidget *window)
{
    isOurTurn_ = window != QApplication::activeWindow();
    pointer_.reset();
    return_.invalidate();
    arrival_.reset();
    std::erase_if(windows_, [=](QWidget *each) { return !each || each == window; });
    windows_.insert(windows_.begin(), window);
}

/// The user may have come back from another program with a click on the title bar or, where the keyboard
/// follows the mouse, by moving the pointer there. With Alt+Tab it rests wherever it was.
bool WorkingPlace::isChosenByPointer(const QWidget &active) const
{
    const QPoint now = QCursor::pos();
    return pointer_ && active.frameGeometry().contains(now) &&
           (now != pointer_ || !active.geometry().contains(now));
}

/// Xfce gives the keyboard also to a window that is rolled up, and no key arrives there. The pointer may only
/// rest on the title bar where the keyboard follows it, which must not cover another program.
void WorkingPlace::leaveTitleBarSoon()
{
    titleBar_.startOnce(Platform::now() + secondsToPassItOn, [this] {
        QWidget *front = windowInFront();
        if (!front || front->windowType() != Qt::Tool || !front->parentWidget() || !isRolledUp(*front))
            return;
        rolledUp_ = front;
        giveKeyboard(*front->parentWidget());
    });
}

/// The user may have been typing there, and the next Backspace would delete a block.
void WorkingPlace::comeBackWhenUnrolled(const QObject &watched, QEvent::Type event)
{
    if (event == QEvent::KeyPress || event == QEvent::MouseButtonPress)
        rolledUp_.clear();
    if (event != QEvent::Expose || !rolledUp_ || &watched != rolledUp_->windowHandle())
        return;
    // Window managers tell a moment later that it is open.
    titleBar_.startOnce(Platform::now() + secondsForClick, [this] {
        if (rolledUp_ && !isRolledUp(*rolledUp_) && windowInFront() == rolledUp_->parentWidget())
            giveKeyboard(*std::exchange(rolledUp_, {}));
    });
}

void WorkingPlace::takeBackSoon()
{
    const auto giveUp = [this] {
        QWidget *active = QApplication::activeWindow();
        if (active && !dialogAbove(*active))
            take(active);
    };
    const auto takeBack = [=, this] {
        QWidget *active = QApplication::activeWindow();
        if (!active || QApplication::activePopupWidget()) // whose end comes here too
            return;
        QWidget *place = window();
        if ((place && isRolledUp(*place)) || isChosenByPointer(*active))
            return take(active);
        isOurTurn_ = false;
        return_.startOnce(Platform::now() + secondsToPassItOn, giveUp, Platform::WhileModal::Fire);
        if (place)
            place->activateWindow();
    };
    const double delay = pointer_ ? secondsForPointer : secondsForClick;
    return_.startOnce(Platform::now() + delay, takeBack, Platform::WhileModal::Fire);
}

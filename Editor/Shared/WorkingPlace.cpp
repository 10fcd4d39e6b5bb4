#include "Editor/Shared/WorkingPlace.h"

#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/ToolWindows.h"
#include "Kit/Widgets.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Machine.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QMainWindow>
#include <QMenuBar>
#include <QScrollBar>
#include <QWindow>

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

static bool isPalette(const QWidget &window) { return dynamic_cast<const PaletteWindow *>(&window); }

/// Whether a press there gives the focus to something.
static bool takesFocus(const QWidget &pressed)
{
    if (qobject_cast<const QScrollBar *>(&pressed)) // Qt gives it to what is scrolled
        return false;
    for (const QWidget *each = &pressed; each; each = each->isWindow() ? nullptr : each->parentWidget())
        if (each->isEnabled() && each->focusPolicy() & Qt::ClickFocus)
            return true;
    return false;
}

WorkingPlace::WorkingPlace() : QObject(qApp)
{
    qApp->installEventFilter(this);
    qApp->installNativeEventFilter(this);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, &WorkingPlace::followKeyboard);
    connect(qApp, &QApplication::focusChanged, this, &WorkingPlace::followFocus);
    observations_.observe(CorvaneDidBecomeActiveNotification, [this](const Platform::Notification &) {
        isOurTurn_ = true;
        pointer_ = QCursor::pos();
    });
}

/// The menu bar keeps the focus of its window when another has the keyboard meanwhile.
void WorkingPlace::followFocus(QWidget *before, QWidget *now)
{
    auto *menuBar = qobject_cast<QMenuBar *>(now);
    if (!menuBar && now && qobject_cast<QMainWindow *>(now->window()))
        beforeMenuBar_ = now;
    if (!menuBar || QApplication::activePopupWidget() ||
        (menuBar->activeAction() && before && before->window() == menuBar->window()))
        return;
    QWidget *next = beforeMenuBar_;
    for (QWidget *each = menuBar->nextInFocusChain(); !next && each != menuBar;
         each = each->nextInFocusChain())
        if (qobject_cast<QAbstractScrollArea *>(each) && each->isVisible() &&
            each->focusPolicy() & Qt::TabFocus)
            next = each;
    if (next)
        next->setFocus();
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

void WorkingPlace::comeBack(QWidget &mainWindow)
{
    shared().isOurTurn_ = true;
    mainWindow.activateWindow();
}

QWidget *WorkingPlace::window(const QWidget *except) const
{
    const auto shown = std::ranges::find_if(
        windows_, [=](QWidget *each) { return each && each != except && each->isVisible(); });
    return shown == windows_.end() ? nullptr : shown->data();
}

bool WorkingPlace::eventFilter(QObject *watched, QEvent *event)
{
    const QEvent::Type type = event->type();
    auto *widget = watched->isWidgetType() ? static_cast<QWidget *>(watched) : nullptr;
    const bool isPress = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if (widget && (isPress || type == QEvent::Wheel))
        followPress(*widget, type == QEvent::Wheel);
    else if (widget && type == QEvent::Show && !event->spontaneous())
        followShow(*widget);
    else if (widget && type == QEvent::Hide && !event->spontaneous())
        followHide(*widget);
    // At the end of a drag only a native window hears of the button.
    if ((type == QEvent::MouseButtonRelease || type == QEvent::Wheel) && isOurTurn_)
        takeBackSoon();
    if (type == QEvent::PlatformSurface && watched->isWindowType())
        if (const auto *popup = static_cast<QWindow *>(watched);
            popup->type() == Qt::Popup && static_cast<QPlatformSurfaceEvent *>(event)->surfaceEventType() ==
                                              QPlatformSurfaceEvent::SurfaceAboutToBeDestroyed)
            closedPopups_.insert(quint32(popup->winId()));
    const bool isKey =
        type == QEvent::KeyPress || type == QEvent::KeyRelease || type == QEvent::ShortcutOverride;
    return isKey && watched->isWindowType() && bringsKey(static_cast<const QWindow &>(*watched), *event);
}

void WorkingPlace::followShow(QWidget &shown)
{
    if (qobject_cast<QDialog *>(&shown) && !shown.testAttribute(Qt::WA_ShowWithoutActivating))
        take(&shown);
}

void WorkingPlace::followHide(QWidget &hidden)
{
    const QWindow *focus = QGuiApplication::focusWindow();
    const bool hadKeyboard = focus && focus == hidden.windowHandle();
    const bool wasPlace = !windows_.empty() && &hidden == windows_.front();
    isOurTurn_ |= wasPlace || (hadKeyboard && isPalette(hidden));
    if (isOurTurn_ && hidden.windowType() == Qt::Popup)
        takeBackSoon();
    if (!wasPlace || hidden.windowType() == Qt::Window || !hadKeyboard)
        return;
    // Some window managers go back to another program, from which the editor was called.
    const auto stay = [this] {
        if (!QApplication::activeWindow() && window())
            window()->activateWindow();
    };
    return_.startOnce(Platform::now() + secondsForClick, stay, Platform::WhileModal::Fire);
}

/// The user sees the place and types on, though the keyboard is still on its way there. A popup that has
/// closed also gets what was typed meanwhile.
bool WorkingPlace::bringsKey(const QWindow &window, QEvent &event)
{
    // A popup may close as soon as it is asked about a key, which arrives only then.
    const bool isOfPopup = std::exchange(wasPopupAsked_, QApplication::activePopupWidget() &&
                                                             event.type() == QEvent::ShortcutOverride);
    if (isOfPopup || QApplication::activePopupWidget() || !(return_.isValid() || window.type() == Qt::Popup))
        return false;
    QWindow *place = this->window() ? this->window()->windowHandle() : nullptr;
    if (!place || place == &window)
        return false;
    QCoreApplication::sendEvent(place, &event);
    return true;
}

/// A popup that closes loses its native window, and Qt drops the keys that have yet to arrive there.
bool WorkingPlace::nativeEventFilter(const QByteArray &kind, void *event, qintptr *)
{
    quint32 *window = windowOfKey(kind, event);
    if (!window)
        return false;
    if (!closedPopups_.contains(*window))
        closedPopups_.clear(); // whatever comes later was typed after they had closed
    else if (const QWidget *place = this->window())
        *window = quint32(place->winId());
    return false;
}

void WorkingPlace::followKeyboard()
{
    if (QApplication::activePopupWidget()) // until that closes, Qt knows no other active window
        return;
    QWidget *active = QApplication::activeWindow();
    if (!active)
        return;
    if (QDialog *dialog = dialogAbove(*active)) {
        take(dialog);
        takeBackSoon();
    } else if (active->isVisible()) { // one that has closed may hear late that it has the keyboard
        // Qt may say so although a window behind the dialog was pressed just now and has the keyboard.
        if (active->isModal() && active == window() && return_.isValid())
            return;
        if (isOurTurn_ && active != window() && window() &&
            (window()->windowType() != Qt::Window || isPalette(*active)))
            return takeBackSoon();
        const QPointer before = windows_.empty() ? nullptr : windows_.front();
        take(active);
        if (!windows_.empty() && windows_.front() != before) // a palette is none
            arrival_ = Platform::now();
    }
}

/// A press that chooses nothing leaves a caret where it blinks.
void WorkingPlace::followPress(QWidget &pressed, bool isWheel)
{
    QWidget *pressedWindow = pressed.window();
    if (pressedWindow->windowType() == Qt::Popup)
        return;
    QWidget *place = window();
    // Most window managers give a window the keyboard just before they pass on the press on it.
    if (arrival_ && Platform::now() - *arrival_ < secondsToPassItOn)
        if (QWidget *before = window(place))
            place = before;
    const auto hasCaret = [](const QWidget &window) {
        const QWidget *focus = focusIn(window);
        return focus && Widgets::takesText(*focus);
    };
    // Of two windows neither of which floats, the one that was pressed may have been covered.
    const bool canStay =
        place && (place->windowType() != Qt::Window || pressedWindow->windowType() != Qt::Window);
    if (qobject_cast<QMenuBar *>(&pressed) ||
        (canStay && hasCaret(*place) && (isWheel || !takesFocus(pressed))))
        take(place ? place : pressedWindow);
    else if (!isWheel) // whoever uses a palette is working on a page
        take(isPalette(*pressedWindow) ? pressedWindow->parentWidget() : pressedWindow);
}

void WorkingPlace::take(QWidget *window)
{
    isOurTurn_ = window != QApplication::activeWindow();
    pointer_.reset();
    return_.invalidate();
    arrival_.reset();
    if (!window || isPalette(*window))
        return;
    std::erase_if(windows_, [=](QWidget *each) { return !each || each == window; });
    windows_.insert(windows_.begin(), window);
}

/// The user may have come back from another program with a click on the title bar or, where the keyboard
/// follows the mouse, by moving the pointer there. With Alt+Tab it rests wherever it was.
bool WorkingPlace::isChosenByPointer(const QWidget &active) const
{
    const QPoint now = QCursor::pos();
    const QRect frame = active.frameGeometry();
    return pointer_ && frame.contains(*pointer_) && frame.contains(now) &&
           (now != pointer_ || !active.geometry().contains(now));
}

void WorkingPlace::takeBackSoon()
{
    const auto giveUp = [this] {
        QWidget *active = QApplication::activeWindow();
        if (active && dialogAbove(*active))
            takeBackSoon(); // the window manager may have missed it, and no key is of use there
        else if (active)
            take(active);
    };
    const auto takeBack = [=, this] {
        QWidget *active = QApplication::activeWindow();
        if (!active || QApplication::activePopupWidget()) // whose end comes here, too
            return;
        QWidget *place = window();
        // A window behind a dialog doesn't hear when they come up, and needs no press.
        if (QApplication::mouseButtons() && !(place && place->isModal()))
            return;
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

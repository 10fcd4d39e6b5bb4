#include "Editor/Shared/ToolWindows.h"

#include "Basics/CorvanePrefs.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/WorkingPlace.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/Values.h"

#include <QApplication>
#include <QDialog>
#include <QScreen>
#include <QWindow>

namespace
{

constexpr auto frameKey = "WindowFrameState";
constexpr int millisecondsOfCall = 500;
constexpr QPoint offsetOfNextWindow{20, 20};

std::vector<ToolWindow *> fromBackToFront;

/// Sway puts each floating window in the middle, whatever it asks for, but sets others side by side.
bool isTiled() { return qEnvironmentVariableIsSet("SWAYSOCK"); }

/// Under Wayland a window that is shown again lands in the middle and takes the keyboard.
bool canComeBack() { return !isTiled() && !QApplication::platformName().startsWith("wayland"); }

} // namespace

ToolWindow::ToolWindow(QWidget *mainWindow) : QWidget(mainWindow, Qt::Tool)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating); // which Qt heeds only when it makes the native window
    if (isTiled()) {
        create();
        windowHandle()->setFlags(Qt::Window); // only there: a tool window shares the main window's shortcuts
    }
    closeByKeys(*this, {QKeySequence::Close});
    activity_.observe(CorvaneWillResignActiveNotification, [this](const Platform::Notification &) {
        // Shown again, it would cover a dialog of its own, and neither would seem to take a click.
        const bool hasDialog = std::ranges::any_of(findChildren<QDialog *>(), &QWidget::isVisible);
        if (isVisible() && canComeBack() && hidesOnDeactivate() && !hasDialog)
            goAway();
    });
    // The first that hears of it brings all back, since the last that is shown ends up in front.
    activity_.observe(CorvaneDidBecomeActiveNotification, [](const Platform::Notification &) {
        for (ToolWindow *window : std::vector(fromBackToFront))
            window->comeBack();
    });
}

ToolWindow::~ToolWindow() { std::erase(fromBackToFront, this); }

/// What is rolled up stays: its title bar would not go, and get the keyboard when the window is shown again.
/// On another workspace it looks like all others there, and they come back by themselves. Xfce keeps the dead
/// frame of one that was rolled up there, and that takes the keyboard, unless its native window goes.
void ToolWindow::goAway()
{
    const bool isRolledUpNow = isRolledUp(*this);
    wasRolledUp_ |= isRolledUpNow;
    if (isRolledUpNow || (hasPainted_ && !testAttribute(Qt::WA_Mapped) && !isMinimized()))
        return;
    placeWhileHidden_ = geometry().topLeft(); // that of a new frame is known late, and would let it drift
    hide();
    if (std::exchange(wasRolledUp_, false))
        windowHandle()->destroy();
}

void ToolWindow::comeBack()
{
    const auto place = std::exchange(placeWhileHidden_, {});
    if (!place)
        return;
    setGeometry({*place, size()}); // or the window manager chooses a place
    // The tool window was minimized with the main window. Shown like that, it would take the main window away
    // again.
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
}

void ToolWindow::uncover()
{
    unroll(*this);
    const auto isAbove = [this](const QWidget *other) {
        if (other == this || other == parentWidget() || !other->isVisible() ||
            !other->frameGeometry().intersects(frameGeometry()))
            return false;
        const auto place = std::ranges::find(fromBackToFront, other);
        return place == fromBackToFront.end() || std::ranges::find(fromBackToFront, this) < place;
    };
    if (!isVisible() || std::ranges::none_of(QApplication::topLevelWidgets(), isAbove))
        return;
    if (!canComeBack())
        return raise();
    goAway();
    comeBack();
}

bool ToolWindow::event(QEvent *event)
{
    const QEvent::Type type = event->type();
    if ((type == QEvent::Show && !event->spontaneous()) || type == QEvent::ZOrderChange ||
        (type == QEvent::ActivationChange && QApplication::activeWindow() == this))
        didComeToFront();
    if (type == QEvent::WinIdChange && windowHandle())
        windowHandle()->installEventFilter(this);
    hasPainted_ = type == QEvent::Paint || (hasPainted_ && type != QEvent::Show);
    // KWin takes a window that comes without the keyboard for one that calls the user, and has its task bar
    // say so. The end of a call of our own ends that. Under Wayland the call itself would arrive.
    if (type == QEvent::Show && !event->spontaneous() && QApplication::platformName() == "xcb")
        windowHandle()->alert(millisecondsOfCall);
    return QWidget::event(event);
}

/// A click also raises the window that has the keyboard already.
bool ToolWindow::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == windowHandle() && event->type() == QEvent::MouseButtonPress)
        didComeToFront();
    return QWidget::eventFilter(watched, event);
}

void ToolWindow::didComeToFront()
{
    std::erase(fromBackToFront, this);
    fromBackToFront.push_back(this);
}

bool ToolWindow::hidesOnDeactivate() const { return CorvanePrefs::sharedPrefs().hideUtilityWindows; }

QVariantMap ToolWindow::stateToRestore() const
{
    return {{frameKey, QString::fromLatin1(saveGeometry().toBase64())}};
}

void ToolWindow::restoreWindowState(const QVariantMap &state)
{
    restoreWindow(*this, QByteArray::fromBase64(state[frameKey].toString().toLatin1()));
}

void ToolWindow::takeFirstPlace(QRect (*place)(const QRect &, const QRect &))
{
    // Without a main window it has nothing to make room for.
    const QWidget *beside = parentWidget();
    placeWindow(*this, beside ? place(beside->screen()->availableGeometry(), beside->frameGeometry())
                              : place({0, 0, 1920, screen()->availableSize().height()}, {0, 0, 1, 1}));
}

void ToolWindow::restoreFrameNamed(const QString &name)
{
    ToolWindow::restoreWindowState({{frameKey, Platform::UserDefaults::value("Window Frame " + name)}});
}

std::vector<ToolWindow *> ToolWindow::windowsOfItsKind()
{
    return list_ ? list_->windows() : std::vector{this};
}

/// Left to itself, Qt gives the focus to the first thing that the Tab key leads to.
PaletteWindow::PaletteWindow(QWidget *mainWindow) : ToolWindow(mainWindow) { setFocus(); }

/// The palette has the keyboard after a click on its title bar, and under Wayland can't hand it back.
void PaletteWindow::keyPressEvent(QKeyEvent *event)
{
    if (QWidget *place = WorkingPlace::widget(); place && place->window() != this)
        QCoreApplication::sendEvent(place, event);
}

ToolWindowList::ToolWindowList(const QString &defaultsKey, Factory make)
    : defaultsKey_(defaultsKey), make_(std::move(make))
{
    const QVariant stored = Platform::UserDefaults::value(defaultsKey_);
    for (const QVariant &state : Platform::isArray(stored) ? stored.toList() : QVariantList()) {
        ToolWindow *window = add(windows_.size());
        window->restoreWindowState(state.toMap());
        // From a larger screen all come back to one place, where each would hide the next.
        if (std::ranges::count(windows_, window->pos(), &QWidget::pos) > 1)
            placeWindow(*window,
                        {window->pos() + int(windows_.size() - 1) * offsetOfNextWindow, window->size()});
    }
    if (!stored.isValid())
        add(0)->acquireLegacyWindowState();
    // The first ends up in front. The keyboard stays with the main window.
    for (ToolWindow *window : std::vector(windows_.rbegin(), windows_.rend()))
        window->show();
}

ToolWindowList::~ToolWindowList()
{
    for (const ToolWindow *window : std::exchange(windows_, {}))
        delete window;
}

ToolWindow *ToolWindowList::add(size_t index)
{
    ToolWindow *window = make_();
    window->list_ = this;
    keepFromSession(*window);
    window->installEventFilter(this);
    windows_.insert(windows_.begin() + qsizetype(index), window);
    return window;
}

void ToolWindowList::showContent(int tag)
{
    if (tag == 0 || windows_.empty()) {
        ToolWindow *window = add(0);
        if (windows_.size() > 1) {
            window->restoreWindowState(windows_[1]->stateToRestore());
            placeWindow(*window, {windows_[1]->pos() + offsetOfNextWindow, windows_[1]->size()});
        }
        window->show();
    }
    if (tag > 0)
        windows_.front()->showContent(tag);
}

void ToolWindowList::store() const
{
    QVariantList states;
    for (const ToolWindow *window : windows_)
        states << window->stateToRestore();
    Platform::UserDefaults::setValue(defaultsKey_, states);
}

bool ToolWindowList::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::Close && event->type() != QEvent::ActivationChange)
        return false;
    const auto window = std::ranges::find(windows_, watched);
    if (window == windows_.end())
        return false;
    if (event->type() == QEvent::Close)
        windows_.erase(window);
    else if (QApplication::activeWindow() == watched) // `isActiveWindow` holds for all tool windows at once
        std::rotate(windows_.begin(), window, window + 1);
    return false;
}

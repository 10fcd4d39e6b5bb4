#pragma once

#include "Editor/Shared/RolledUpWindows.h"
#include "Platform/Notifications.h"
#include "Platform/Timer.h"

#include <QAbstractNativeEventFilter>
#include <QObject>
#include <QPointer>
#include <QSet>

#include <optional>
#include <vector>

class QWidget;
class QWindow;

/// Knows the window and the widget that the user works in. The window manager decides which that is, but it
/// passes over tool windows when a menu or a window of ours has closed, or the editor comes back to the
/// front, and the next Backspace would delete a block on the page. So the keyboard is brought back from
/// there.
class WorkingPlace : public QObject, QAbstractNativeEventFilter
{
public:
    /// What the commands of the menu bar are for.
    static QWidget *widget();
    /// The widget that has the window's focus, or had it before the menu bar.
    static QWidget *focusIn(const QWidget &window);
    /// Shows the window in front, and gives it the keyboard.
    static void moveTo(QWidget &window);
    /// Gives the focus to something that the user has chosen by the mouse, and the keyboard to its window.
    static void choose(QWidget &widget);
    /// Shows the main window in front. The keyboard goes on to where the user worked.
    static void comeBack(QWidget &mainWindow);

private:
    WorkingPlace();
    static WorkingPlace &shared();

    bool eventFilter(QObject *watched, QEvent *event) override;
    bool nativeEventFilter(const QByteArray &kind, void *event, qintptr *) override;
    bool bringsKey(const QWindow &window, QEvent &event);
    void followKeyboard();
    void followFocus(QWidget *before, QWidget *now);
    void followPress(QWidget &pressed, bool isWheel);
    void followShow(QWidget &shown);
    void followHide(QWidget &hidden);
    void take(QWidget *window);
    void takeBackSoon();
    bool isChosenByPointer(const QWidget &active) const;
    QWidget *window(const QWidget *except = nullptr) const;

    std::vector<QPointer<QWidget>> windows_;  ///< the one that the user worked in last comes first
    std::optional<Platform::Moment> arrival_; ///< of the keyboard in that one
    QPointer<QWidget> beforeMenuBar_;         ///< had the main window's focus last, but for that
    bool isOurTurn_ = false;                  ///< the window manager can only guess who comes next
    bool wasPopupAsked_ = false;              ///< about a key that has yet to arrive
    QSet<quint32> closedPopups_;              ///< native windows to which keys may still be on their way
    std::optional<QPoint> pointer_;           ///< where it was when the editor came back to the front
    Platform::Timer return_;
    RolledUpWindows rolledUp_;
    Platform::Observations observations_;
};

#pragma once

#include "Platform/Timer.h"

#include <QObject>
#include <QPointer>

#include <optional>
#include <vector>

class QWidget;

/// Knows the window and the widget that the user works in, and brings the keyboard back there from whatever
/// took it: a menu, a window that has closed, another program. Window managers pass over tool windows, and
/// the next Backspace would delete a block on the page. Only a click chooses another window.
class WorkingPlace : public QObject
{
public:
    /// What the commands of the menu bar are for.
    static QWidget *widget();
    /// Shows the window in front, and gives it the keyboard.
    static void moveTo(QWidget &window);

private:
    WorkingPlace();
    static WorkingPlace &shared();

    bool eventFilter(QObject *watched, QEvent *event) override;
    bool bringsKey(const QObject &window, QEvent &event) const;
    void followKeyboard();
    void followClick(QWidget &clicked);
    void take(QWidget *window);
    void takeBackSoon();
    QWidget *window() const;

    std::vector<QPointer<QWidget>> windows_;  ///< the one that the user worked in last comes first
    std::optional<Platform::Moment> arrival_; ///< of the keyboard in that one
    QPointer<QWidget> beforeMenuBar_;         ///< had the keyboard before that
    bool isLent_ = false;                     ///< whoever has the keyboard now was not chosen by the user
    Platform::Timer return_;
};

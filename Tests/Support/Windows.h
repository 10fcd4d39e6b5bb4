#pragma once

#include "Basics/CorvaneUndoManager.h"
#include "Support/TestMachine.h"

#include <QAction>
#include <QApplication>

#include <stdexcept>

/// Lets so much time pass, ends the turn, and lets all windows follow.
inline void settle(double seconds = 0)
{
    testMachine().advance(seconds);
    CorvaneUndoManager::currentUndoManager()->endTurn();
    QApplication::processEvents();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

/// What a menu shows. Newer versions of Qt leave the "…" out of `iconText`.
inline QString textOf(const QAction &action) { return action.text().remove(u'&'); }

/// The widget of that class below the parent that has the accessible name, or without one the text; one that
/// shows comes before others. Null when there is none.
template <class Widget = QWidget>
Widget *findNamed(const QWidget &parent, const QString &name)
{
    Widget *hidden = nullptr;
    for (QWidget *child : parent.findChildren<QWidget *>()) {
        auto *found = dynamic_cast<Widget *>(child);
        if (!found || (child->accessibleName().isEmpty() ? child->property("text") != name
                                                         : child->accessibleName() != name))
            continue;
        if (child->isVisible())
            return found;
        hidden = hidden ? hidden : found;
    }
    return hidden;
}

/// The same, where the test can't go on without it.
template <class Widget = QWidget>
Widget &named(const QWidget &parent, const QString &name)
{
    if (Widget *found = findNamed<Widget>(parent, name))
        return *found;
    throw std::runtime_error("Nothing is named " + name.toStdString());
}

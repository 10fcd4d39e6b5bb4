#include "Editor/Workspace/DragScroll.h"

#include "Platform/Machine.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QDragMoveEvent>
#include <QScrollBar>
#include <QWindow>

using namespace Platform;

static constexpr int edgeHeight = 24;
static constexpr double secondsUntilFirst = 0.3; ///< for whoever only passes the edge

DragScroll::DragScroll(QAbstractScrollArea &view, QWidget &target) : QObject(&target), view_(view)
{
    target.installEventFilter(this);
}

bool DragScroll::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::DragMove) {
        const auto &move = *static_cast<QDragMoveEvent *>(event);
        const QPoint place = static_cast<QWidget *>(watched)->mapTo(&view_, move.position().toPoint());
        drag_ = {view_.viewport()->mapFrom(&view_, place), move.possibleActions(), move.mimeData(),
                 move.modifiers()};
        const int height = view_.viewport()->height();
        const bool isAtEdge = drag_.place.y() < edgeHeight || drag_.place.y() >= height - edgeHeight;
        if (!isAtEdge)
            timer_.invalidate();
        else if (!timer_.isValid()) {
            autoScroll_ = {};
            timer_.start(
                now() + secondsUntilFirst, AutoScroll::interval, [this] { scroll(); }, WhileModal::Fire);
        }
    } else if (event->type() == QEvent::DragLeave || event->type() == QEvent::Drop) {
        timer_.invalidate();
    }
    return false;
}

void DragScroll::scroll()
{
    QScrollBar &bar = *view_.verticalScrollBar();
    const QSize room = view_.viewport()->size();
    const QRect middle(0, bar.value() + edgeHeight, room.width(), room.height() - 2 * edgeHeight);
    const int before = bar.value();
    bar.setValue(before + autoScroll_
                              .step(drag_.place + QPoint(0, before), middle,
                                    QSize(room.width(), bar.maximum() + room.height()))
                              .y());
    QWindow *handle = view_.window()->windowHandle();
    if (bar.value() == before || !drag_.data || !handle)
        return;
    // Something else is under the pointer now, and a pointer that rests tells the view nothing.
    QDragMoveEvent stillThere(view_.viewport()->mapTo(view_.window(), drag_.place), drag_.actions, drag_.data,
                              Qt::LeftButton, drag_.modifiers);
    QApplication::sendEvent(handle, &stillThere);
}

#pragma once

#include "Editor/Page/PageGestures.h"
#include "Platform/Timer.h"

#include <QMimeData>
#include <QPointer>

class QAbstractScrollArea;

/// Scrolls a view while something that is dragged rests near its upper or lower edge.
class DragScroll : public QObject
{
public:
    /// The drags come to that part of the view.
    DragScroll(QAbstractScrollArea &view, QWidget &target);

private:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void scroll();

    QAbstractScrollArea &view_;
    struct {
        QPoint place; ///< in the viewport
        Qt::DropActions actions;
        QPointer<const QMimeData> data;
        Qt::KeyboardModifiers modifiers;
    } drag_;
    AutoScroll autoScroll_;
    Platform::Timer timer_;
};

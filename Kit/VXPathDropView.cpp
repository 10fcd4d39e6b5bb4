#include "Kit/VXPathDropView.h"

#include <QDropEvent>
#include <QMimeData>
#include <QWidget>

const Platform::NotificationName VXPathDropViewDidAcceptPathsNotification{
    "VXPathDropViewDidAcceptPathsNotification"};

VXPathDropView::VXPathDropView(QWidget *area, std::function<void(const QStringList &)> didReceivePaths,
                               std::function<bool(const QString &)> shouldAcceptPath)
    : QObject(area),
      didReceivePaths_(std::move(didReceivePaths)),
      shouldAcceptPath_(std::move(shouldAcceptPath))
{
    area->setAcceptDrops(true);
    area->installEventFilter(this);
    for (QWidget *child : area->findChildren<QWidget *>())
        if (child->acceptDrops())
            child->installEventFilter(this);
}

bool VXPathDropView::eventFilter(QObject *, QEvent *event)
{
    const QEvent::Type type = event->type();
    if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop)
        return false;
    auto &drop = *static_cast<QDropEvent *>(event);
    if (type == QEvent::DragEnter) {
        lastDraggedPaths_.clear();
        if (drop.possibleActions() & Qt::CopyAction)
            for (const QUrl &url : drop.mimeData()->urls())
                if (const QString path = url.toLocalFile();
                    !path.isEmpty() && (!shouldAcceptPath_ || shouldAcceptPath_(path)))
                    lastDraggedPaths_ << path;
    }
    if (lastDraggedPaths_.isEmpty())
        return false;
    drop.setDropAction(Qt::CopyAction);
    drop.accept();
    if (type == QEvent::Drop) {
        const QStringList paths = std::exchange(lastDraggedPaths_, {});
        didReceivePaths_(paths);
        Platform::post(VXPathDropViewDidAcceptPathsNotification, nullptr, {{"VXPathDropViewPaths", paths}});
    }
    return true;
}

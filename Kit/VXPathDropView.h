#pragma once

#include "Platform/Notifications.h"

#include <QObject>
#include <QStringList>

#include <functional>

class QWidget;

/// Posted after each drop that was taken, with the paths under "VXPathDropViewPaths".
extern const Platform::NotificationName VXPathDropViewDidAcceptPathsNotification;

/// Makes a widget take files that are dragged onto it, also over the fields that it holds at that time, which
/// would type their names. It goes with the widget:
///
///     new VXPathDropView(area, [](const QStringList &paths) { open(paths.first()); }, isPicture);
class VXPathDropView : public QObject
{
public:
    /// `didReceivePaths` gets at least one path, and only those that `shouldAcceptPath` took.
    VXPathDropView(QWidget *area, std::function<void(const QStringList &paths)> didReceivePaths,
                   std::function<bool(const QString &path)> shouldAcceptPath = {});

private:
    bool eventFilter(QObject *watched, QEvent *event) override;

    const std::function<void(const QStringList &)> didReceivePaths_;
    const std::function<bool(const QString &)> shouldAcceptPath_;
    QStringList lastDraggedPaths_;
};

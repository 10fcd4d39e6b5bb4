#include "Kit/VXPathDropView.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>

TEST(PathDrop, TakesOnlyLocalFilesThatAreWantedAndMayBeCopied)
{
    QWidget area;
    QLineEdit field(&area);
    QStringList received;
    new VXPathDropView(
        &area, [&](const QStringList &paths) { received += paths; },
        [](const QString &path) { return path.endsWith(".png"); });
    const auto drop = [](QWidget &widget, const QList<QUrl> &urls, Qt::DropActions actions) {
        QMimeData data;
        data.setUrls(urls);
        QDragEnterEvent enter({1, 1}, actions, &data, Qt::LeftButton, {});
        QDropEvent event({1, 1}, actions, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&widget, &enter);
        QApplication::sendEvent(&widget, &event);
    };

    drop(area, {QUrl("file:///a.png")}, Qt::MoveAction | Qt::LinkAction);
    drop(area, {QUrl("file:///a.txt"), QUrl("https://example.org/a.png")}, Qt::CopyAction);
    EXPECT_EQ(received, QStringList());

    drop(field, {QUrl("file:///a.txt"), QUrl("file:///b%20c.png")}, Qt::CopyAction | Qt::MoveAction);
    EXPECT_EQ(received, QStringList{"/b c.png"});
    EXPECT_EQ(field.text(), "");
}

#pragma once

#include "Editor/Workspace/ItemCommands.h"
#include "Platform/Timer.h"

#include <QPointer>
#include <QWidget>

class CollectionWSController;
class GroupTemplate;
class QMimeData;

/// Where tiles stand in a view of some width.
struct TileGrid {
    static constexpr QSize tileSize{230, 244};

    int count;
    int width;

    int columns() const;
    int height() const;
    QRect frameOfTile(int index) const;
};

/// The children of a group, each as a tile that leads to it.
class GroupBackground : public QWidget, ItemCommands
{
public:
    GroupBackground(Group group, const CollectionWSController &pane);

    /// Catches up with the group.
    void refresh();

    int heightForWidth(int width) const override;

protected:
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    Items chosenItems() const override;
    Group shownGroup() const override { return group_; }
    void didChangeItems(const Items &added) override;
    void didAddVirtualDevice(const Item &added) override;

    void repositionSubviews();
    GroupTemplate *tileAt(const QPoint &point) const;
    /// The tile that opens for the drag.
    GroupTemplate *tileForDrag(const QDropEvent &event) const;
    Items itemsToTake(const QMimeData &dragged) const;
    void setSpringTile(GroupTemplate *tile);
    void springOpen();

    Group group_;
    const CollectionWSController &pane_;
    std::vector<GroupTemplate *> tiles_;
    Platform::Observations observations_;

    /// A drag over the view, as it was last heard of.
    struct {
        QPointer<const QMimeData> data;
        QPoint location;
        Qt::DropActions actions;
    } drag_;
    QPointer<QWidget> springTile_;
    Platform::Timer springOpenTimer_;
};

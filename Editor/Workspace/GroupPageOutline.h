#pragma once

#include "Editor/Transfer/ItemTransfer.h"
#include "Editor/Workspace/OutlineModel.h"
#include "Platform/Timer.h"

#include <QElapsedTimer>
#include <QTreeView>

/// The outline of the programming. It speaks of items, not of rows, and leaves to its delegate what a gesture
/// does.
class GroupPageOutline : public QTreeView
{
public:
    using Item = ProgrammingItems::Item;
    using Items = ProgrammingItems::Items;

    class Delegate
    {
    public:
        /// Only for what the user did.
        virtual void outlineSelectionDidChange() = 0;
        virtual void toggleEnabledState(const Item &item) = 0;
        virtual void toggleDebugState(const Item &item) = 0;
        virtual void fillMenu(QMenu &menu) = 0;
        virtual Qt::DropAction validateDrop(const QMimeData &data, const DropPlace &place) = 0;
        virtual bool acceptDrop(const QMimeData &data, const DropPlace &place) = 0;

    protected:
        ~Delegate() = default;
    };

    explicit GroupPageOutline(Delegate &delegate);
    ~GroupPageOutline() override;

    /// Catches up with the programming. What was selected or expanded stays so, wherever it is now.
    void synchronize();

    /// In the order of the rows.
    Items selectedItems() const;
    /// Selects these alone, and brings the first into sight.
    void selectItems(const Items &items);
    void scrollToItem(const Item &item);
    /// Whether it was enabled or disabled since its row was drawn.
    bool isOutdated(const CorvaneElement &item) const { return model_.isOutdated(item); }
    void expandItem(const Item &item);
    bool isAllSelected() const;
    /// Where its row is, in the viewport; empty while it is hidden.
    QRect rectOf(const CorvaneElement &item, OutlineModel::Column column = OutlineModel::Hierarchy) const;

protected:
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void keyboardSearch(const QString &typed) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void drawRow(QPainter *painter, const QStyleOptionViewItem &option,
                 const QModelIndex &index) const override;

private:
    /// With the row's frame or the line between two rows that shows it.
    struct MarkedPlace {
        DropPlace place;
        QRect mark;
    };
    MarkedPlace dropPlaceAt(const QDropEvent &event) const;
    void endDragOver();
    void startDragOf(const Item &item);

    template <class Visit>
    void forEachShownRow(const QModelIndex &parent, const Visit &visit) const;
    void restoreExpansion(const QModelIndex &parent);
    void setSelectedItems(const Items &items);
    void selectForUser(const Items &items);
    void didSelectForUser();
    void didCollapse(const QModelIndex &index);

    Delegate &delegate_;
    OutlineModel model_;
    /// Also those that were deleted, so that they come back as they were.
    std::set<std::weak_ptr<CorvaneElement>, std::owner_less<>> expanded_;
    bool inhibitTableSelectionChange_ = false;

    QPersistentModelIndex pressed_;
    QPoint pressedAt_;
    std::optional<QRect> dropMark_;
    QPersistentModelIndex draggedOver_;
    Platform::Timer expandTimer_;
    QElapsedTimer sinceSearch_;
};

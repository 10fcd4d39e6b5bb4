#include "Editor/Workspace/GroupPageOutline.h"

#include "Editor/Shared/Commands.h"
#include "Editor/Shared/Selection.h"
#include "Editor/Workspace/DragScroll.h"
#include "Editor/Workspace/ItemCommands.h"
#include "Kit/Look.h"
#include "Kit/StatusView.h"
#include "Platform/Machine.h"

#include <QApplication>
#include <QDrag>
#include <QHeaderView>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>

using namespace Platform;

namespace
{

constexpr int rowHeight = 26, switchWidth = 20, checkBoxWidth = 28;

class RowPainter : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        return QStyledItemDelegate::sizeHint(option, index).expandedTo({0, rowHeight});
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &given, const QModelIndex &index) const override
    {
        QStyleOptionViewItem option = given;
        option.state &= ~(QStyle::State_HasFocus | QStyle::State_MouseOver);
        if (!option.widget->hasFocus()) {
            // The outline has painted the row grey, and took the accent out of the palette for that.
            option.state &= ~QStyle::State_Selected;
            option.palette = option.widget->palette();
        }
        const bool isSelected = option.state & QStyle::State_Selected;
        // Disabled letters would vanish on the grey of a selected row too.
        if (index.column() == OutlineModel::Hierarchy && !(given.state & QStyle::State_Selected) &&
            !index.data(OutlineModel::IsActiveRole).toBool())
            option.state &= ~QStyle::State_Enabled;
        QStyledItemDelegate::paint(painter, option, index);

        if (const QVariant debug = index.data(OutlineModel::DebugRole); debug.isValid()) {
            painter->save();
            painter->setOpacity(debug.toBool() ? 1 : 0.35);
            Look::listIcon("Sprocket")
                .paint(painter, QStyle::alignedRect(option.direction, Qt::AlignCenter, {16, 16}, option.rect),
                       Qt::AlignCenter, isSelected ? QIcon::Selected : QIcon::Normal);
            painter->restore();
        }
    }

    /// The outline takes the clicks on check boxes itself.
    bool editorEvent(QEvent *, QAbstractItemModel *, const QStyleOptionViewItem &,
                     const QModelIndex &) override
    {
        return false;
    }
};

} // namespace

GroupPageOutline::GroupPageOutline(Delegate &delegate) : delegate_(delegate)
{
    const QScopedValueRollback quiet(inhibitTableSelectionChange_, true);
    setAccessibleName(localized("Programming"));
    setModel(&model_);
    setItemDelegate(new RowPainter(this));
    setFrameShape(NoFrame);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(16);
    setIconSize({16, 16});
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setAcceptDrops(true);
    setFocusPolicy(Qt::TabFocus); // a press takes it only when it selects something
    setVerticalScrollMode(ScrollPerPixel);
    new DragScroll(*this, *viewport());
    header()->setStretchLastSection(false);
    header()->setMinimumSectionSize(switchWidth);
    header()->setSectionResizeMode(OutlineModel::Hierarchy, QHeaderView::Stretch);
    header()->resizeSection(OutlineModel::Debug, switchWidth);
    header()->resizeSection(OutlineModel::Enabled, checkBoxWidth);
    connect(this, &QTreeView::expanded, this,
            [this](const QModelIndex &index) { expanded_.insert(model_.itemAt(index)); });
    connect(this, &QTreeView::collapsed, this, &GroupPageOutline::didCollapse);
}

GroupPageOutline::~GroupPageOutline()
{
    inhibitTableSelectionChange_ = true;
    setModel(nullptr);
}

// Rows and items

template <class Visit>
void GroupPageOutline::forEachShownRow(const QModelIndex &parent, const Visit &visit) const
{
    for (int row = 0; row < model_.rowCount(parent); ++row) {
        const QModelIndex index = model_.index(row, 0, parent);
        visit(index);
        if (isExpanded(index))
            forEachShownRow(index, visit);
    }
}

void GroupPageOutline::synchronize()
{
    const QScopedValueRollback quiet(inhibitTableSelectionChange_, true);
    const Items selected = selectedItems();
    const bool wasEmpty = model_.rowCount() == 0;
    model_.synchronize();
    restoreExpansion({});
    if (selectedItems() != selected)
        setSelectedItems(selected);
    if (wasEmpty != (model_.rowCount() == 0))
        viewport()->update();
}

void GroupPageOutline::restoreExpansion(const QModelIndex &parent)
{
    for (int row = 0; row < model_.rowCount(parent); ++row) {
        const QModelIndex index = model_.index(row, 0, parent);
        if (expanded_.contains(model_.itemAt(index)))
            expand(index);
        restoreExpansion(index);
    }
}

void GroupPageOutline::didCollapse(const QModelIndex &index)
{
    expanded_.erase(std::weak_ptr(model_.itemAt(index)));
    // No command may act on rows that can't be seen.
    const Items shown = selectedItems();
    if (qsizetype(shown.size()) != selectionModel()->selectedRows().size())
        selectForUser(shown.empty() ? Items{model_.itemAt(index)} : shown);
}

GroupPageOutline::Items GroupPageOutline::selectedItems() const
{
    Items items;
    forEachShownRow({}, [&](const QModelIndex &index) {
        if (selectionModel()->isSelected(index))
            items.push_back(model_.itemAt(index));
    });
    return items;
}

bool GroupPageOutline::isAllSelected() const
{
    bool all = true;
    forEachShownRow({}, [&](const QModelIndex &index) { all &= selectionModel()->isSelected(index); });
    return all;
}

void GroupPageOutline::setSelectedItems(const Items &items)
{
    const QScopedValueRollback quiet(inhibitTableSelectionChange_, true);
    QItemSelection rows;
    for (const Item &item : items) {
        if (const QModelIndex index = model_.indexOf(*item); index.isValid()) {
            expandItem(item->parent());
            rows.select(index, index);
        }
    }
    if (!rows.isEmpty())
        setCurrentIndex(rows.front().topLeft());
    selectionModel()->select(rows, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
}

void GroupPageOutline::selectItems(const Items &items)
{
    synchronize();
    setSelectedItems(items);
    if (!items.empty())
        scrollToItem(items.front());
}

void GroupPageOutline::scrollToItem(const Item &item)
{
    if (isVisible())
        scrollTo(model_.indexOf(*item));
}

void GroupPageOutline::selectForUser(const Items &items)
{
    setSelectedItems(items);
    didSelectForUser();
}

void GroupPageOutline::didSelectForUser()
{
    setFocus(Qt::MouseFocusReason);
    delegate_.outlineSelectionDidChange();
}

void GroupPageOutline::expandItem(const Item &item)
{
    for (QModelIndex index = model_.indexOf(*item); index.isValid(); index = index.parent())
        expand(index);
}

QRect GroupPageOutline::rectOf(const CorvaneElement &item, OutlineModel::Column column) const
{
    return visualRect(model_.indexOf(item).siblingAtColumn(column));
}

void GroupPageOutline::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTreeView::selectionChanged(selected, deselected);
    if (!inhibitTableSelectionChange_)
        didSelectForUser();
}

// Keys and mouse

void GroupPageOutline::focusInEvent(QFocusEvent *event)
{
    QTreeView::focusInEvent(event);
    viewport()->update();
    // The inspectors may be showing blocks. With the mouse it is the selected row that tells them.
    if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason)
        delegate_.outlineSelectionDidChange();
}

void GroupPageOutline::focusOutEvent(QFocusEvent *event)
{
    QTreeView::focusOutEvent(event);
    viewport()->update();
}

void GroupPageOutline::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Delete)
        Commands::perform(Command::Delete, this);
    else if (event->key() == Qt::Key_Escape)
        Commands::perform(Command::DeselectAll, this);
    else if (event->key() != Qt::Key_Space || event->modifiers())
        QTreeView::keyPressEvent(event);
    else if (!sinceSearch_.hasExpired(QApplication::keyboardInputInterval()))
        keyboardSearch(event->text());
    // Else the space bar is held to scroll the page.
}

void GroupPageOutline::keyboardSearch(const QString &typed)
{
    QTreeView::keyboardSearch(typed);
    sinceSearch_.start();
}

void GroupPageOutline::contextMenuEvent(QContextMenuEvent *event)
{
    QPoint place = event->pos();
    if (event->reason() != QContextMenuEvent::Mouse)
        place = visualRect(currentIndex()).center();
    else if (const QModelIndex index = indexAt(place); !selectionModel()->isSelected(index))
        selectForUser(index.isValid() ? Items{model_.itemAt(index)} : Items{});
    else
        didSelectForUser();
    auto *menu = new QMenu(this);
    delegate_.fillMenu(*menu);
    ItemCommands::popUp(menu, viewport()->mapToGlobal(place));
}

void GroupPageOutline::mousePressEvent(QMouseEvent *event)
{
    pressed_ = QModelIndex();
    if (event->button() != Qt::LeftButton)
        return;
    const QModelIndex index = indexAt(event->pos());
    const bool isOnArrow = !visualRect(index).contains(event->pos());
    if (!index.isValid()) {
        selectForUser({});
    } else if (index.column() == OutlineModel::Enabled) {
        delegate_.toggleEnabledState(model_.itemAt(index));
    } else if (index.data(OutlineModel::DebugRole).isValid()) {
        delegate_.toggleDebugState(model_.itemAt(index));
    } else if ((isOnArrow && model_.hasChildren(index)) ||
               event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier)) {
        QTreeView::mousePressEvent(event);
    } else {
        // Selected only when the button comes up: the row may be on its way to the page that is shown now.
        pressed_ = index.siblingAtColumn(0);
        pressedAt_ = event->pos();
    }
}

void GroupPageOutline::mouseDoubleClickEvent(QMouseEvent *event)
{
    mousePressEvent(event);
    if (pressed_.isValid() && model_.hasChildren(pressed_))
        setExpanded(pressed_, !isExpanded(pressed_));
}

void GroupPageOutline::mouseMoveEvent(QMouseEvent *event)
{
    if (pressed_.isValid() && event->buttons() & Qt::LeftButton &&
        (event->pos() - pressedAt_).manhattanLength() >= QApplication::startDragDistance())
        startDragOf(model_.itemAt(pressed_));
}

void GroupPageOutline::mouseReleaseEvent(QMouseEvent *event)
{
    if (const QModelIndex index = std::exchange(pressed_, QModelIndex()); index.isValid())
        selectForUser({model_.itemAt(index)});
    else if (style()->styleHint(QStyle::SH_ListViewExpand_SelectMouseType, nullptr, this) == event->type())
        QTreeView::mouseReleaseEvent(event);
}

// Drags

void GroupPageOutline::startDragOf(const Item &item)
{
    const QModelIndex index = std::exchange(pressed_, QModelIndex());
    const QRect row = visualRect(index);
    auto *drag = new QDrag(this);
    drag->setMimeData(
        ItemTransfer::dragData(selectionModel()->isSelected(index) ? selectedItems() : Items{item})
            .release());

    QPixmap picture(row.size() * devicePixelRatio());
    picture.setDevicePixelRatio(devicePixelRatio());
    picture.fill(Qt::transparent);
    {
        QPainter painter(&picture);
        QStyleOptionViewItem option;
        initViewItemOption(&option);
        option.rect = QRect({}, row.size());
        painter.setOpacity(0.75);
        painter.fillRect(option.rect, palette().base());
        itemDelegate()->paint(&painter, option, index);
    }
    drag->setPixmap(picture);
    // Beside the pointer, where it hides neither the line between two rows nor the place on a page.
    drag->setHotSpot({-12, -12});
    drag->exec(Qt::MoveAction | Qt::CopyAction, Qt::CopyAction);
}

GroupPageOutline::MarkedPlace GroupPageOutline::dropPlaceAt(const QDropEvent &event) const
{
    const QPoint point = event.position().toPoint();
    QModelIndex index = indexAt(point).siblingAtColumn(0);
    if (!index.isValid())
        return {{model_.itemAt({})}, viewport()->rect()};

    const Item item = model_.itemAt(index);
    const QRect row = visualRect(index);
    const int width = viewport()->width(), quarter = 4 * (point.y() - row.top()) / row.height();
    const bool isOnMiddle = quarter == 1 || quarter == 2;
    if (ItemTransfer::contentOf(*event.mimeData()) == ItemTransfer::Blocks ||
        (as<ElementGroup>(item) && isOnMiddle))
        return {{item}, QRect(0, row.top(), width, row.height())};

    const auto between = [&](const QModelIndex &parent, int childIndex, int left, int y) {
        return MarkedPlace{{model_.itemAt(parent), size_t(childIndex)}, QRect(left, y, width - left, 0)};
    };
    if (quarter < 2)
        return between(index.parent(), index.row(), row.left(), row.top());
    if (isExpanded(index) && model_.hasChildren(index))
        return between(index, 0, row.left() + indentation(), row.bottom() + 1);
    // Below the last row of a group, a pointer further left means after the group.
    while (index.parent().isValid() && index.row() + 1 == model_.rowCount(index.parent()) &&
           point.x() < visualRect(index).left())
        index = index.parent();
    return between(index.parent(), index.row() + 1, visualRect(index).left(), row.bottom() + 1);
}

void GroupPageOutline::dragEnterEvent(QDragEnterEvent *event)
{
    event->setAccepted(ItemTransfer::contentOf(*event->mimeData()) != ItemTransfer::Nothing);
}

void GroupPageOutline::dragMoveEvent(QDragMoveEvent *event)
{
    const QPoint point = event->position().toPoint();
    const MarkedPlace marked = dropPlaceAt(*event);
    const Qt::DropAction action = delegate_.validateDrop(*event->mimeData(), marked.place);
    event->setDropAction(action);
    event->setAccepted(action != Qt::IgnoreAction);
    dropMark_ = event->isAccepted() ? std::optional(marked.mark) : std::nullopt;
    viewport()->update();

    if (const QModelIndex index = indexAt(point).siblingAtColumn(0); index != draggedOver_) {
        draggedOver_ = index;
        const bool opens = index.isValid() && event->isAccepted() &&
                           ItemTransfer::contentOf(*event->mimeData()) == ItemTransfer::Blocks;
        const auto springOpen = [this, opens, items = Items{marked.place.item}] {
            expand(draggedOver_);
            if (opens && selectedItems() != items)
                Selection::announce(items); // the drag can go on to a place in its pane
        };
        expandTimer_.startOnce(now() + ItemTransfer::springDelay, springOpen, WhileModal::Fire);
    }
}

void GroupPageOutline::dragLeaveEvent(QDragLeaveEvent *) { endDragOver(); }

void GroupPageOutline::dropEvent(QDropEvent *event)
{
    endDragOver();
    const DropPlace place = dropPlaceAt(*event).place;
    const Qt::DropAction action = delegate_.validateDrop(*event->mimeData(), place);
    event->setDropAction(action);
    event->setAccepted(action != Qt::IgnoreAction && delegate_.acceptDrop(*event->mimeData(), place));
}

void GroupPageOutline::endDragOver()
{
    expandTimer_.invalidate();
    draggedOver_ = QModelIndex();
    dropMark_.reset();
    viewport()->update();
}

// Painting

void GroupPageOutline::drawRow(QPainter *painter, const QStyleOptionViewItem &option,
                               const QModelIndex &index) const
{
    QStyleOptionViewItem row = option;
    if (!hasFocus() && selectionModel()->isSelected(index)) {
        painter->fillRect(QRect(0, row.rect.top(), viewport()->width(), row.rect.height()), Look::text(15));
        row.palette.setColor(QPalette::Highlight, Qt::transparent);
    } else if (selectionModel()->isSelected(index)) {
        row.palette.setBrush(QPalette::WindowText, row.palette.highlightedText()); // for the arrow
    }
    QTreeView::drawRow(painter, row, index);
}

void GroupPageOutline::paintEvent(QPaintEvent *event)
{
    QTreeView::paintEvent(event);
    QPainter painter(viewport());
    if (model_.rowCount() == 0)
        StatusView::drawStatus(painter, localized("No Programming Items"),
                               viewport()->rect() - QMargins(20, 20, 20, 20));
    if (!dropMark_)
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    // With a rim, so that it can be seen beside a selected row.
    for (const auto &[role, width] : {std::pair{QPalette::Base, 4}, {QPalette::Highlight, 2}}) {
        painter.setPen(QPen(palette().color(QPalette::Active, role), width));
        if (dropMark_->height() == 0)
            painter.drawLine(dropMark_->topLeft(), QPoint(dropMark_->right(), dropMark_->top()));
        else
            painter.drawRoundedRect(*dropMark_ - QMargins(1, 1, 1, 1), 3, 3);
    }
}

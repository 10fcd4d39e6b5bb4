#include "Kit/CellList.h"

#include "Basics/Localizers.h"
#include "Kit/KeepsSelection.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPointer>
#include <QStyledItemDelegate>
#include <QTreeWidget>

class CellList::View : public KeepsSelection<QTreeWidget>
{
public:
    QPushButton *removeButton = nullptr;
    QString textWhenEmpty;

private:
    void paintEvent(QPaintEvent *event) override
    {
        QTreeWidget::paintEvent(event);
        QPainter painter(viewport());
        painter.setPen(Look::text(72));
        if (topLevelItemCount() == 0)
            painter.drawText(viewport()->rect().adjusted(Layout::edge, 0, -Layout::edge, 0),
                             Qt::AlignCenter | Qt::TextWordWrap, textWhenEmpty);
    }

    /// The arrows go from cell to cell, and so does Tab while one is edited. In a tree they know only rows.
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override
    {
        const QModelIndex cell = currentIndex();
        const int count = columnCount();
        if (action == MoveLeft || action == MoveRight)
            return cell.siblingAtColumn(
                std::clamp(cell.column() + (action == MoveLeft ? -1 : 1), 0, count - 1));
        if (action != MoveNext && action != MovePrevious)
            return QTreeWidget::moveCursor(action, modifiers);
        const int next = count * cell.row() + cell.column() + (action == MoveNext ? 1 : -1);
        return model()->index(next / count, next % count);
    }

    void keyPressEvent(QKeyEvent *event) override
    {
        if (removeButton && event->key() == Qt::Key_Delete)
            removeButton->click();
        else
            QTreeWidget::keyPressEvent(event);
    }
};

class CellList::Cells : public QStyledItemDelegate
{
public:
    explicit Cells(CellList &list) : QStyledItemDelegate(&list), list_(list) {}

private:
    Kind kindOf(const QModelIndex &index) const { return list_.columns_[size_t(index.column())].kind; }
    const Cell &cellAt(const QModelIndex &index) const
    {
        return list_.rows_[size_t(index.row())].cells[size_t(index.column())];
    }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &,
                          const QModelIndex &index) const override
    {
        if (kindOf(index) != Text || !cellAt(index).isEnabled)
            return nullptr;
        auto *field = new QLineEdit(parent);
        field->setAccessibleName(list_.columns_[size_t(index.column())].title);
        field->setPlaceholderText(cellAt(index).text);
        if (list_.prepareField)
            list_.prepareField(field);
        return field;
    }

    void setEditorData(QWidget *field, const QModelIndex &index) const override
    {
        if (auto *line = static_cast<QLineEdit *>(field); !line->isModified())
            line->setText(cellAt(index).value.toString());
    }

    void setModelData(QWidget *field, QAbstractItemModel *, const QModelIndex &index) const override
    {
        if (auto *line = static_cast<QLineEdit *>(field); line->isModified() && index.isValid()) {
            line->setModified(false);
            list_.report(index.row(), index.column(), line->text());
        }
    }

    bool editorEvent(QEvent *event, QAbstractItemModel *, const QStyleOptionViewItem &option,
                     const QModelIndex &index) override
    {
        const Kind kind = kindOf(index);
        if (kind == Segments)
            return event && cellAt(index).isEnabled && choosesSegment(*event, option.rect, index);
        if (kind == Label || kind == Text || !cellAt(index).isEnabled || !presses(event, option, index))
            return false;
        const int state = cellAt(index).value.toInt();
        if (kind == PopUp)
            showChoices(index, option.rect);
        else
            list_.report(index.row(), index.column(),
                         int(state == Qt::Checked ? Qt::Unchecked : Qt::Checked));
        return true;
    }

    static QRect segmentRect(const QRect &cell, size_t index, size_t count)
    {
        const int width = (cell.width() - 4) / int(count);
        return {cell.x() + 2 + int(index) * width, cell.y() + 2, width, cell.height() - 4};
    }

    /// It takes the whole click, which would else change the selection that the choice is meant for.
    bool choosesSegment(const QEvent &event, const QRect &place, const QModelIndex &index) const
    {
        const Cell cell = cellAt(index);
        const size_t count = cell.choices.size();
        const auto choose = [&](size_t choice) {
            list_.report(index.row(), index.column(), cell.choices[choice].value);
            return true;
        };
        if (event.type() == QEvent::KeyPress &&
            static_cast<const QKeyEvent &>(event).key() == Qt::Key_Space) {
            const auto next =
                size_t(std::ranges::find(cell.choices, cell.value, &Choice::value) - cell.choices.begin()) +
                1;
            return choose(next < count ? next : 0);
        }
        const bool isRelease = event.type() == QEvent::MouseButtonRelease;
        if (!isRelease && event.type() != QEvent::MouseButtonPress &&
            event.type() != QEvent::MouseButtonDblClick)
            return false;
        const auto &click = static_cast<const QMouseEvent &>(event);
        for (size_t choice = 0; choice < count && click.button() == Qt::LeftButton; ++choice)
            if (segmentRect(place, choice, count).adjusted(0, -2, 0, 2).contains(click.pos()))
                return isRelease || choose(choice);
        return false;
    }

    void drawSegments(QPainter &painter, const QStyleOptionViewItem &option, const Cell &cell) const
    {
        const bool isEnabled = cell.isEnabled && list_.isEnabled();
        const auto color = [&](QPalette::ColorRole role) {
            return option.palette.color(QPalette::Active, role);
        };
        for (size_t index = 0; const auto &[value, title] : cell.choices) {
            const QRect rect = segmentRect(option.rect, index++, cell.choices.size());
            const bool isChosen = value == cell.value,
                       isLit = isChosen && isEnabled && index < cell.choices.size();
            painter.fillRect(rect, color(QPalette::Base));
            painter.setPen(Look::text(30));
            painter.setBrush(isLit ? color(QPalette::Highlight) : Look::text(isChosen ? 18 : 0));
            painter.drawRect(rect.adjusted(0, 0, 0, -1));
            painter.setPen(isLit ? color(QPalette::HighlightedText) : Look::text(isEnabled ? 72 : 42));
            painter.drawText(rect, Qt::AlignCenter, title);
        }
    }

    void drawSuffix(QPainter &painter, const QStyleOptionViewItem &option, const Cell &cell) const
    {
        const QRect room =
            option.rect.adjusted(option.fontMetrics.horizontalAdvance(cell.value.toString()) + 4, 0, -2, 0);
        const bool isSelected = option.state & QStyle::State_Selected;
        painter.setPen(isSelected ? option.palette.color(QPalette::HighlightedText)
                                  : Look::text(list_.isEnabled() ? 72 : 42));
        painter.drawText(room, Qt::AlignVCenter,
                         option.fontMetrics.elidedText(cell.suffix, Qt::ElideMiddle, room.width()));
    }

    bool presses(const QEvent *event, QStyleOptionViewItem option, const QModelIndex &index) const
    {
        if (!event)
            return false;
        if (event->type() == QEvent::KeyPress)
            return static_cast<const QKeyEvent *>(event)->key() == Qt::Key_Space;
        const auto *click = static_cast<const QMouseEvent *>(event);
        if (event->type() != QEvent::MouseButtonRelease || click->button() != Qt::LeftButton)
            return false;
        initStyleOption(&option, index);
        if (kindOf(index) == PopUp)
            return !click->modifiers(); // with these it selects rows
        return list_.style()
            ->subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &option, list_.view_)
            .adjusted(-3, -6, 3, 6)
            .contains(click->pos());
    }

    void showChoices(const QModelIndex &index, const QRect &place) const
    {
        auto *menu = new QMenu(&list_);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        menu->setAccessibleName(list_.columns_[size_t(index.column())].title);
        QAction *chosen = nullptr;
        for (const auto &[value, title] : cellAt(index).choices) {
            if (!value.isValid()) {
                menu->addSeparator();
                continue;
            }
            // The rows may change while the menu is open.
            const auto choose = [list = &list_, cell = QPersistentModelIndex(index), value = value] {
                if (cell.isValid())
                    list->report(cell.row(), cell.column(), value);
            };
            QAction *action = menu->addAction(Widgets::menuText(title), &list_, choose);
            action->setCheckable(true);
            action->setChecked(value == cellAt(index).value);
            chosen = action->isChecked() ? action : chosen;
        }
        menu->setActiveAction(chosen);
        menu->popup(list_.view_->viewport()->mapToGlobal(place.bottomLeft()));
    }

    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        if (kindOf(index) == Segments) // its text is for those who can't see them
            option->text.clear();
        if (index.data(Qt::UserRole).toBool())
            option->palette.setColor(QPalette::Text, Look::text(72));
        if (!cellAt(index).isEnabled)
            option->state &= ~QStyle::State_Enabled;
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        if (kindOf(index) != PopUp || !cellAt(index).isEnabled) {
            QStyledItemDelegate::paint(painter, option, index);
            painter->save();
            if (kindOf(index) == Segments)
                drawSegments(*painter, option, cellAt(index));
            else if (!cellAt(index).suffix.isEmpty())
                drawSuffix(*painter, option, cellAt(index));
            return painter->restore();
        }
        QStyleOptionViewItem text = option, arrow = option;
        text.rect.setRight(option.rect.right() - 14);
        arrow.rect.setLeft(text.rect.right() + 1);
        QStyledItemDelegate::paint(painter, text, index);
        list_.style()->drawPrimitive(QStyle::PE_PanelItemViewItem, &arrow, painter, list_.view_);
        list_.style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &arrow, painter, list_.view_);
    }

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const QSize size = QStyledItemDelegate::sizeHint(option, index);
        if (list_.linesPerRow_ > 1)
            return {size.width(), list_.linesPerRow_ * option.fontMetrics.lineSpacing() + 6};
        int widest = 0;
        if (kindOf(index) == Segments)
            for (const Choice &choice : cellAt(index).choices)
                widest = std::max(widest, option.fontMetrics.horizontalAdvance(choice.title) + Layout::gap);
        return size.expandedTo({widest * int(cellAt(index).choices.size()) + 4, 22});
    }

    CellList &list_;
};

CellList::CellList(const QString &name, std::vector<Column> columns)
    : columns_(std::move(columns)), view_(new View), buttons_(Layout::row({Layout::stretch}))
{
    view_->setAccessibleName(name);
    view_->setColumnCount(int(columns_.size()));
    view_->setRootIsDecorated(false);
    view_->setUniformRowHeights(true);
    view_->setAllColumnsShowFocus(false);
    view_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    view_->setItemDelegate(new Cells(*this));
    view_->setHeaderHidden(std::ranges::all_of(columns_, &QString::isEmpty, &Column::title));
    view_->header()->setStretchLastSection(columns_.size() == 1);
    view_->header()->setSectionsMovable(false);
    for (int index = 0; const auto &[title, kind, toolTip, isNarrow] : columns_) {
        view_->headerItem()->setText(index, title);
        view_->headerItem()->setToolTip(index, toolTip);
        view_->header()->setSectionResizeMode(
            index++, isNarrow || kind == Check ? QHeaderView::ResizeToContents : QHeaderView::Stretch);
    }
    connect(view_, &QTreeWidget::itemSelectionChanged, this, [this] {
        if (selectionChanged)
            selectionChanged();
    });
    setFocusProxy(view_);
    Layout::fill(*this, Layout::column({Layout::growing(view_), buttons_}));
}

/// A field that loses the focus as it goes would report to an owner that has gone before.
CellList::~CellList()
{
    edited = nullptr;
    selectionChanged = nullptr;
    delete view_;
}

QTreeWidget &CellList::view() const { return *view_; }

void CellList::setLinesPerRow(int lines)
{
    linesPerRow_ = lines;
    view_->setWordWrap(lines > 1);
}

int CellList::indexOf(const QVariant &key) const
{
    const auto found = std::ranges::find(rows_, key, &Row::key);
    return found == rows_.end() ? -1 : int(found - rows_.begin());
}

/// Rows that stay keep their items, and with these their selection and their field.
void CellList::setRows(std::vector<Row> rows)
{
    const QVariantList selected = selectedKeys();
    const auto report = std::exchange(edited, nullptr);
    const auto tell = std::exchange(selectionChanged, nullptr);
    const auto drop = [this](int index) {
        delete view_->topLevelItem(index);
        rows_.erase(rows_.begin() + index);
    };
    for (int index = 0; Row & row : rows) {
        row.cells.resize(columns_.size());
        const auto old = std::ranges::find(rows_.begin() + index, rows_.end(), row.key, &Row::key);
        if (old == rows_.end()) {
            rows_.insert(rows_.begin() + index, std::move(row));
            auto *item = new QTreeWidgetItem;
            item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable);
            view_->insertTopLevelItem(index, item);
        } else {
            for (auto before = old - rows_.begin() - index; before > 0; --before)
                drop(index);
            rows_[size_t(index)] = std::move(row);
        }
        display(index++);
    }
    while (rows_.size() > rows.size())
        drop(int(rows_.size()) - 1);
    for (const QVariant &key : selected)
        if (const int index = indexOf(key); index >= 0)
            view_->topLevelItem(index)->setSelected(true);
    edited = report;
    selectionChanged = tell;
    if (tell && selectedKeys().size() != selected.size())
        tell();
}

void CellList::display(int index)
{
    QTreeWidgetItem &item = *view_->topLevelItem(index);
    for (int column = 0; const Cell &cell : rows_[size_t(index)].cells) {
        const Kind kind = columns_[size_t(column)].kind;
        const bool isBox = kind == Check;
        QString text = isBox || kind == PopUp || kind == Segments ? QString() : cell.value.toString();
        if (const auto choice = std::ranges::find(cell.choices, cell.value, &Choice::value);
            choice != cell.choices.end())
            text = choice->title;
        item.setText(column, text.isEmpty() ? cell.text : text);
        item.setData(column, Qt::UserRole, text.isEmpty() && !isBox);
        item.setData(column, Qt::CheckStateRole, isBox ? cell.value : QVariant());
        item.setData(column, Qt::DecorationRole, cell.icon.isNull() ? QVariant() : cell.icon);
        const QString &tip = cell.toolTip.isEmpty() ? columns_[size_t(column)].toolTip : cell.toolTip;
        item.setToolTip(column++, Widgets::toolTip(tip));
    }
}

void CellList::report(int row, int column, const QVariant &value)
{
    // Copies: the owner's answer replaces the rows.
    if (const auto tell = edited)
        tell(QVariant(rows_[size_t(row)].key), column, value);
}

QVariantList CellList::selectedKeys() const
{
    QVariantList keys;
    for (int index = 0; index < view_->topLevelItemCount(); ++index)
        if (view_->topLevelItem(index)->isSelected())
            keys << rows_[size_t(index)].key;
    return keys;
}

void CellList::select(const QVariantList &keys)
{
    QTreeWidgetItem *first = view_->topLevelItem(keys.empty() ? -1 : indexOf(keys.first()));
    view_->setCurrentItem(first, std::max(view_->currentColumn(), 0),
                          QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    for (const QVariant &key : keys)
        if (QTreeWidgetItem *item = view_->topLevelItem(indexOf(key)))
            item->setSelected(true);
    view_->scrollToItem(first);
}

void CellList::scrollTo(const QVariant &key) { view_->scrollToItem(view_->topLevelItem(indexOf(key))); }

void CellList::setTextWhenEmpty(const QString &text) { view_->textWhenEmpty = text; }

void CellList::edit(const QVariant &key, int column)
{
    if (QTreeWidgetItem *item = view_->topLevelItem(indexOf(key))) {
        view_->setFocus();
        view_->setCurrentItem(item, column, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        view_->editItem(item, column);
    }
}

void CellList::finishEditing()
{
    for (QLineEdit *field : view_->findChildren<QLineEdit *>()) {
        if (field->isHidden()) // it is done, and about to be deleted
            continue;
        Q_EMIT view_->itemDelegate()->commitData(field);
        if (!field->isHidden())
            Q_EMIT view_->itemDelegate()->closeEditor(field);
    }
}

bool CellList::isTyping() const
{
    return std::ranges::any_of(view_->findChildren<QLineEdit *>(), [](const QLineEdit *field) {
        return !field->isHidden() && field->isModified();
    });
}

QPushButton *CellList::addButton(const QString &title, const std::function<void()> &action,
                                 const QString &toolTip, bool needsSelection)
{
    const auto perform = [=, this] {
        finishEditing();
        action();
    };
    QPushButton *button = Widgets::button(title, perform, toolTip);
    buttons_->addWidget(button);
    if (needsSelection) {
        const auto follow = [=, this] { button->setEnabled(view_->selectionModel()->hasSelection()); };
        connect(view_, &QTreeWidget::itemSelectionChanged, button, follow);
        follow();
    }
    return button;
}

QPushButton *CellList::addRemoveButton(const std::function<void(const QVariantList &)> &remove,
                                       const QString &toolTip)
{
    return view_->removeButton = addButton(
               localized("Remove"), [=, this] { remove(selectedKeys()); }, toolTip, true);
}

#include "Editor/Inspector/Panels/CustomViews.h"

#include "Editor/Forms/PropertiesController.h"
#include "Editor/Inspector/Panels/CollectionDropImageView.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Transfer/ItemTransfer.h"
#include "Kit/Look.h"
#include "Programming/Arithmetic/MappingElements.h"
#include "Programming/Output/PropertyElement.h"

#include <QBoxLayout>
#include <QDropEvent>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStyledItemDelegate>
#include <QTreeWidget>

using namespace Inspector;

namespace
{

enum Column { Input, Output };

/// Tab and the arrows go from cell to cell. In a tree they know only rows.
class Table : public QTreeWidget
{
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override
    {
        const QModelIndex cell = currentIndex();
        if (action == MoveLeft || action == MoveRight)
            return cell.siblingAtColumn(action == MoveLeft ? Input : Output);
        if (action != MoveNext && action != MovePrevious)
            return QTreeWidget::moveCursor(action, modifiers);
        const int next = 2 * cell.row() + cell.column() + (action == MoveNext ? 1 : -1);
        return model()->index(next / 2, next % 2);
    }
};

/// Its cells hold numbers, so that they sort as such. An output that the blocks differ in holds none.
class ExchangeTable : public ControlView
{
public:
    ExchangeTable(PropertiesController &controller, const Control &control) : ControlView(controller, control)
    {
        table_->setHeaderLabels({localized("Input"), localized("Output")});
        table_->header()->setSectionResizeMode(QHeaderView::Stretch);
        table_->header()->setSectionsClickable(true);
        table_->header()->setSortIndicatorShown(true);
        table_->header()->setSortIndicator(Input, Qt::AscendingOrder);
        table_->setRootIsDecorated(false);
        table_->setSelectionMode(QAbstractItemView::ExtendedSelection);
        table_->setItemDelegate(new Cells(*this));
        layout_->setDirection(QBoxLayout::TopToBottom);
        addMain(table_);

        auto *buttons = new QHBoxLayout;
        layout_->addLayout(buttons);
        buttons->addStretch();
        for (QPushButton *button : {add_, remove_}) {
            button->setFocusPolicy(Qt::TabFocus);
            button->setAccessibleName(button->text());
            buttons->addWidget(button);
        }
        remove_->setEnabled(false);
        connect(add_, &QPushButton::clicked, this, &ExchangeTable::doAddValue);
        connect(remove_, &QPushButton::clicked, this, [this] {
            finishEditing();
            qDeleteAll(table_->selectedItems());
            writeTable();
        });
        connect(table_, &QTreeWidget::itemSelectionChanged, this,
                [this] { remove_->setEnabled(!table_->selectedItems().isEmpty()); });
        // Or they would go on to the blocks on the page.
        Commands::offer(table_, {{Command::SelectAll, [this] { table_->selectAll(); }},
                                 {Command::Delete, [this] { remove_->click(); },
                                  [this] { return CommandState{remove_->isEnabled()}; }}});
        connect(table_->header(), &QHeaderView::sortIndicatorChanged, table_, &QTreeWidget::sortItems);
    }

    /// Rows stay where they are while the user edits them.
    void display(const QVariant &value) override
    {
        if (std::exchange(shown_, value) == value || controller_.localChange())
            return;
        table_->clear();
        const QVariantMap pairs = value.toMap();
        for (const auto &[input, output] : pairs.asKeyValueRange())
            addRow(input.toInt(), Platform::intValue(output) ? QVariant(output.toInt()) : QVariant());
        table_->sortItems(table_->header()->sortIndicatorSection(), table_->header()->sortIndicatorOrder());
    }

    void finishEditing() override
    {
        for (QLineEdit *field : table_->findChildren<QLineEdit *>()) {
            if (field->isHidden()) // it is done, and about to be deleted
                continue;
            Q_EMIT table_->itemDelegate()->commitData(field);
            Q_EMIT table_->itemDelegate()->closeEditor(field);
        }
    }

    void updateToolTips(bool areWanted) override
    {
        ControlView::updateToolTips(areWanted);
        add_->setToolTip(areWanted ? localized("Add a value") : QString());
        remove_->setToolTip(areWanted ? localized("Remove the currently selected values") : QString());
    }

    int neededWidth() const override { return PropertiesController::formWidth; }

private:
    class Cells : public QStyledItemDelegate
    {
    public:
        explicit Cells(ExchangeTable &owner) : QStyledItemDelegate(&owner), owner_(owner) {}

    private:
        QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &,
                              const QModelIndex &) const override
        {
            auto *field = new QLineEdit(parent);
            prepareField(field);
            return field;
        }
        void setModelData(QWidget *field, QAbstractItemModel *, const QModelIndex &cell) const override
        {
            // An output that the blocks differ in is empty without the user's having emptied it.
            if (const auto *line = static_cast<QLineEdit *>(field);
                line->isModified() || cell.data().isValid())
                owner_.takeEdit(*owner_.table_->topLevelItem(cell.row()), cell.column(), line->text());
        }
        void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &cell) const override
        {
            QStyledItemDelegate::initStyleOption(option, cell);
            if (cell.data().isValid())
                return;
            option->features |= QStyleOptionViewItem::HasDisplay;
            option->text = differingText();
            option->palette.setColor(QPalette::Text, Look::text(72));
        }

        ExchangeTable &owner_;
    };

    QTreeWidgetItem *addRow(int input, const QVariant &output)
    {
        auto *row = new QTreeWidgetItem(table_);
        row->setFlags(row->flags() | Qt::ItemIsEditable);
        row->setData(Input, Qt::DisplayRole, input);
        row->setData(Output, Qt::DisplayRole, output);
        return row;
    }

    /// The blocks get the row with the next edit.
    void doAddValue()
    {
        finishEditing();
        QTreeWidgetItem *row = addRow(0, 0);
        table_->setFocus();
        table_->setCurrentItem(row, Input, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        table_->editItem(row, Input);
    }

    void takeEdit(QTreeWidgetItem &row, int column, const QString &text)
    {
        // No block has an output for the new input of such a row, so they would all lose the pair.
        if (column == Input && !row.data(Output, Qt::DisplayRole).isValid())
            return;
        const auto number = column == Output && text.isEmpty() ? row.data(Input, Qt::DisplayRole).toInt()
                                                               : CorvaneElement::elementValueFromString(text);
        if (!number)
            return;
        row.setData(column, Qt::DisplayRole, *number);
        writeTable();
    }

    void writeTable()
    {
        QVariantMap pairs;
        for (int i = 0; i < table_->topLevelItemCount(); ++i) {
            const QTreeWidgetItem &row = *table_->topLevelItem(i);
            const QVariant output = row.data(Output, Qt::DisplayRole);
            pairs[row.text(Input)] = output.isValid() ? output : Platform::nullMarker();
        }
        controller_.write([&](CorvaneElement &block) {
            static_cast<NumberExchangeElement &>(block).doChangeExchangeDictBy(pairs);
        });
    }

    QTreeWidget *table_ = new Table;
    QPushButton *add_ = new QPushButton(localized("Add"));
    QPushButton *remove_ = new QPushButton(localized("Remove"));
    QVariant shown_;
};

class Target : public ControlView
{
public:
    Target(PropertiesController &controller, const Control &control) : ControlView(controller, control)
    {
        label_->setTextFormat(Qt::PlainText);
        label_->setWordWrap(true);
        label_->setMinimumWidth(1);
        label_->setMargin(4);
        layout_->addWidget(well_);
        addMain(label_);
        controller.setAcceptDrops(true);
        controller.installEventFilter(this);
    }

    void display(const QVariant &value) override
    {
        Elements targets;
        for (const auto &block : controller_.elements())
            targets.push_back(static_cast<PropertyElement &>(*block).targetCollection());
        const bool isMissing = controller_.values().value("HasMissingTarget").toBool();
        well_->setElements(targets, isMissing);

        const auto &target = targets.front();
        if (!value.isValid() || isMissing)
            label_->clear();
        else if (target && !target->title().isEmpty())
            label_->setText(target->title());
        else
            label_->setText(localized("Drag an item from the Programming list"));
    }

private:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() != QEvent::DragEnter && event->type() != QEvent::Drop)
            return false;
        auto *drop = static_cast<QDropEvent *>(event);
        if (!drop->mimeData()->hasFormat(ElementCollectionIdentifiersPboardType))
            return false;
        const ProgrammingItems::Items items = ItemTransfer::draggedItems(*drop->mimeData());
        if (items.empty())
            return false;
        drop->setDropAction(Qt::CopyAction);
        drop->accept();
        if (event->type() == QEvent::Drop)
            write(items.front()->identifier());
        return true;
    }

    CollectionDropImageView *well_ = new CollectionDropImageView;
    QLabel *label_ = new QLabel;
};

} // namespace

ControlView *CustomViews::exchangeTable(PropertiesController &controller, const Control &control)
{
    return new ExchangeTable(controller, control);
}

ControlView *CustomViews::target(PropertiesController &controller, const Control &control)
{
    return new Target(controller, control);
}

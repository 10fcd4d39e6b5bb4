#include "Editor/Forms/PropertiesController.h"
#include "Editor/Inspector/Panels/Panels.h"
#include "Editor/Shared/Commands.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"
#include "Programming/Arithmetic/MappingElements.h"
#include "Programming/Page/BlockChoices.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QStyledItemDelegate>
#include <QTreeWidget>

namespace Inspector
{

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
        layout_->addLayout(Layout::row({Layout::stretch, add_, remove_}));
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
        controller_.edit([&](CorvaneElement &block) {
            static_cast<NumberExchangeElement &>(block).doChangeExchangeDictBy(pairs);
        });
    }

    QTreeWidget *table_ = new Table;
    QPushButton *add_ = Widgets::button(localized("Add"), {}, localized("Add a value"));
    QPushButton *remove_ =
        Widgets::button(localized("Remove"), {}, localized("Remove the currently selected values"));
    QVariant shown_;
};

} // namespace

std::vector<Panel> numberPanels()
{
    const Controls limits{{"Minimum", "MinimumValue", elementValue, "The minimum count value"},
                          {"Maximum", "MaximumValue", elementValue, "The maximum count value"}};
    const Controls filters{
        {{}, "IgnoreZeroInputs", CheckBox{"Ignore Zero Input"}, "Ignore the input when it changes to zero"},
        {{}, "IgnoreBigDeltas", CheckBox{"Ignore Large Changes"}, "Ignore large input changes"},
        {"Large Change", "BigDelta", elementValue, "Ignore when the input changes by this amount or more",
         isOn("IgnoreBigDeltas")}};
    return {
        {"IntegerConstantPropertiesController",
         {"IntegerConstantElement"},
         {{"ON Value", "OnValue", elementValue,
           "The output will be set to this value when the input is turned ON"},
          {"OFF Value", "OffValue", elementValue,
           "The output will be set to this value when the input is turned OFF"}}},
        {"CounterPropertiesController",
         {"CounterElement"},
         Controls{{"Increment", "Increment", elementValue,
                   "The output value will increment by this value each time the input turns ON"},
                  {"Initial Value", "InitialValue", elementValue, "The counter will begin at this value"}} +
             limits +
             Controls{{"At Limit", "LimitOption",
                       RadioButtons{{{stored(CountingChoices::Remain), "Remain",
                                      "When attempting to count beyond the final/initial number, the output "
                                      "will remain at the final/initial number"},
                                     {stored(CountingChoices::ResetToInitial), "Reset",
                                      "When attempting to count beyond the final/initial number, the output "
                                      "will reset to the initial/final number"},
                                     {stored(CountingChoices::Rollover), "Roll Over",
                                      "When attempting to count beyond the final/initial number, the output "
                                      "will rollover to the other limit"}}}}}},
        {"AccumulatorPropertiesController",
         {"AccumulatorElement"},
         Controls{
             {"Initial Value", "InitialValue", elementValue, "The accumulator will begin at this value"}} +
             limits +
             Controls{{"At Limit", "LimitBehavior",
                       RadioButtons{{{stored(CountingChoices::Remain), "Remain",
                                      "When attempting to accumulate beyond the final/initial number, the "
                                      "output will remain at the final/initial number"},
                                     {stored(CountingChoices::ResetToInitial), "Reset",
                                      "When attempting to accumulate beyond the final/initial number, the "
                                      "output will reset to the initial/final number"},
                                     {stored(CountingChoices::Rollover), "Roll Over",
                                      "When attempting to accumulate beyond the final/initial number, the "
                                      "output will rollover to the other limit"}}}},
                      resetInput()}},
        {"RandomNumberPropertiesController",
         {"RandomNumberElement"},
         {{"Minimum", "MinimumValue", elementValue,
           "This value is the smallest random number that will be generated"},
          {"Maximum", "MaximumValue", elementValue,
           "This value is the largest random number that will be generated"},
          {"OFF Action", "GenerateOffValue",
           RadioButtons{
               {{false, "Hold Value",
                 "The Random Element block will only generate a random number when its input turns ON"},
                {true, "New Number",
                 "The Random Element block will generate random numbers when its input turns ON or OFF"}}}},
          {{},
           "PreventsRepeats",
           CheckBox{"Prevent Repeated Values"},
           "Turn on this option to prevent the same value from appearing twice in a row"}}},
        {"IntegerDeltaPropertiesController",
         {"IntegerDeltaElement"},
         Controls{{"Delta", "Delta", elementValue,
                   "The output will strobe once each time the input changes by this amount"}} +
             filters},
        {"IntegerCalcDeltaPropertiesController", {"IntegerCalcDeltaElement"}, filters},
        {"NumberExchangePropertiesController",
         {"NumberExchangeElement"},
         {{"Exchanges", "ExchangeDict", custom<ExchangeTable>(),
           "Input values in the left column will be exchanged for values in the right column"}}},
    };
}

} // namespace Inspector

#include "Editor/Forms/PropertiesController.h"
#include "Editor/Inspector/Panels/Panels.h"
#include "Editor/Shared/Commands.h"
#include "Kit/CellList.h"
#include "Programming/Arithmetic/MappingElements.h"
#include "Programming/Page/BlockChoices.h"

#include <QHeaderView>
#include <QPushButton>
#include <QTreeWidget>

namespace Inspector
{

namespace
{

enum Column { Input, Output };

class ExchangeTable : public ControlView
{
public:
    ExchangeTable(PropertiesController &controller, const Control &control) : ControlView(controller, control)
    {
        addMain(list_);
        list_->prepareField = prepareField;
        list_->edited = [this](const QVariant &key, int column, const QVariant &text) {
            takeEdit(*std::ranges::find(pairs_, key.toInt(), &Pair::key), column, text.toString());
        };
        list_->addButton(
            localized("Add"), [this] { doAddValue(); }, localized("Add a value"));
        QPushButton *remove = list_->addRemoveButton(
            [this](const QVariantList &keys) {
                std::erase_if(pairs_, [&](const Pair &pair) { return keys.contains(pair.key); });
                writeTable();
            },
            localized("Remove the currently selected values"));
        // Or it would go on to the blocks on the page.
        Commands::offer(list_, {{Command::Delete, [=] { remove->click(); },
                                 [=] { return CommandState{remove->isEnabled()}; }}});
        header_->setSectionsClickable(true);
        header_->setSortIndicatorShown(true);
        header_->setSortIndicator(Input, Qt::AscendingOrder);
        connect(header_, &QHeaderView::sortIndicatorChanged, this, &ExchangeTable::sort);
    }

    /// Rows stay where they are while the user edits them.
    void display(const QVariant &value) override
    {
        if (std::exchange(shown_, value) == value || controller_.localChange())
            return;
        pairs_.clear();
        for (const auto &[input, output] : value.toMap().toStdMap())
            pairs_.push_back({++lastKey_, input.toInt(), Platform::intValue(output)});
        sort();
    }

    void finishEditing() override { list_->finishEditing(); }
    Typing typing() const override { return list_->isTyping() ? Typing::Waiting : Typing::None; }
    int neededWidth() const override { return PropertiesController::formWidth(); }

private:
    struct Pair {
        int key;
        int input;
        std::optional<int> output; ///< none where the blocks differ
        bool isUntouched = false;  ///< it was added, and the blocks get it when something is typed into it
    };

    void sort()
    {
        std::ranges::stable_sort(pairs_, {}, [this](const Pair &pair) {
            return header_->sortIndicatorSection() == Input ? pair.input : pair.output;
        });
        if (header_->sortIndicatorOrder() == Qt::DescendingOrder)
            std::ranges::reverse(pairs_);
        showRows();
    }

    void showRows()
    {
        std::vector<CellList::Row> rows;
        for (const Pair &pair : pairs_)
            rows.push_back(
                {pair.key,
                 {{pair.input},
                  pair.output ? CellList::Cell{*pair.output} : CellList::Cell{.text = differingText()}}});
        list_->setRows(std::move(rows));
    }

    void doAddValue()
    {
        pairs_.push_back({++lastKey_, 0, 0, true});
        showRows();
        list_->edit(lastKey_, Input);
    }

    void takeEdit(Pair &pair, int column, const QString &text)
    {
        const auto number =
            column == Output && text.isEmpty() ? pair.input : CorvaneElement::elementValueFromString(text);
        // Where the blocks differ, none has an output for a new input, so they would all lose the pair.
        if (!number || (column == Input && !pair.output))
            return;
        (column == Input ? pair.input : pair.output.emplace()) = *number;
        pair.isUntouched = false;
        writeTable();
    }

    void writeTable()
    {
        showRows();
        QVariantMap table;
        for (const Pair &pair : pairs_)
            if (!pair.isUntouched)
                table[QString::number(pair.input)] = pair.output ? *pair.output : Platform::nullMarker();
        controller_.edit([&](CorvaneElement &block) {
            static_cast<NumberExchangeElement &>(block).doChangeExchangeDictBy(table);
        });
    }

    CellList *list_ = new CellList(localized("Exchanges"), {{localized("Input"), CellList::Text},
                                                            {localized("Output"), CellList::Text}});
    QHeaderView *header_ = list_->view().header();
    std::vector<Pair> pairs_;
    int lastKey_ = 0;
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
        {"Large Change", "BigDelta", elementValue, "Ignore when the input changes by more than this amount",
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

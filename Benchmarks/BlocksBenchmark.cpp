#include "Basics/ElementIdentifier.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/RootGroup.h"

#include <benchmark/benchmark.h>

#include <random>

using namespace Platform;

namespace
{

/// Stands for a button and an axis that move together.
class ControlsElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool actionsEnabled) override
    {
        setOutput(isOn, actionsEnabled, size_t(ConnectionType::Binary));
        return setOutput(isOn ? 201 : 100, actionsEnabled, size_t(ConnectionType::Integer));
    }
    bool isOn = false;
};
const ElementClass ControlsElement::classObject{"ControlsElement",
                                                ActionElement::classObject,
                                                makeElement<ControlsElement>,
                                                {.type = "Controls", .outputs = {binaryPoint, integerPoint}}};

struct Kind {
    const char *type;
    QVariantMap settings = {};
};

const QVariantMap oneInput{{"Input Count", 1}};
const QVariantMap twoInputs{{"Input Count", 2}};
const Kind calibration{"JoystickAxisCalib",
                       {{"CenterValue", 128},
                        {"DeadbandSize", 20},
                        {"LowerInputLimit", 0},
                        {"LowerOutputLimit", 0},
                        {"UpperInputLimit", 255},
                        {"UpperOutputLimit", 255},
                        {"UseCenterValue", true}}};
const Kind constant{"IntegerConstant", {{"OnValue", 201}, {"OffValue", 100}}};
const Kind range{"Axis Limit", {{"Lower Limit", 150}, {"Upper Limit", 255}}};
const Kind selector{"Value Selector",
                    {{"Value Set", QVariantMap{{"Range Array", QVariantList{"{ 3, 4 }", "{ 150, 99 }"}}}}}};
const Kind exchange{"NumberExchange", {{"ExchangeDict", QVariantMap{{"100", 101}}}}};
const Kind dwell{"Dwell", {{"DwellTime", 0}}};

/// The blocks that neither start timers nor ask for further sweeps with these settings.
const std::vector<Kind> plainKinds{{"NOT"},
                                   {"AND"},
                                   {"OR"},
                                   {"XOR"},
                                   {"Toggle"},
                                   {"BooleanLatch"},
                                   {"BooleanGate"},
                                   {"IntegerGate"},
                                   {"BooleanMux"},
                                   {"IntegerMux"},
                                   {"BooleanGroup"},
                                   constant,
                                   selector,
                                   range,
                                   exchange,
                                   {"ViewHatButtons"},
                                   {"IntegerSum", twoInputs},
                                   {"IntegerDifference", twoInputs},
                                   {"IntegerProduct", twoInputs},
                                   {"IntegerQuotient", twoInputs},
                                   {"IntegerRemainder", twoInputs},
                                   {"Comparator", twoInputs},
                                   {"AbsoluteValue"},
                                   {"Accumulator", {{"HasResetInput", false}}},
                                   {"Counter"},
                                   {"RandomNumber"},
                                   {"IntegerCalcDelta"},
                                   calibration,
                                   dwell,
                                   {"Delay", {{"Duration", 0}}}};
const std::vector<Kind> busyKinds{
    {"IntegerDelta", {{"Delta", 101}}}, {"Auto-Repeater"}, {"Rate"}, {"Strobe"}, {"MultiClick"}, {"Pulse"}};

constexpr int blockCount = 400;

/// A page with the controls and blocks behind them.
class Bench
{
public:
    Bench() { add({"Controls"}, 0, nullptr); }

    /// Picks one of the outputs that are there for an input, by its place among those of the input's type.
    using Choice = std::function<size_t(size_t count)>;

    void add(const Kind &kind, size_t wiredInputs, const Choice &choose)
    {
        const quint64 identifier = generateIdentifier();
        QVariantMap dictionary = kind.settings;
        dictionary.insert({{"Type", kind.type},
                           {"Identifier", vxwStringWithElementIdentifier(identifier)},
                           {"Location", QString("{%1, 0}").arg(200 * elements_.size())}});
        elements_ << dictionary;
        const auto sample = ActionElement::actionElementWithDictionary(dictionary);
        for (size_t i = 0; i < std::min(wiredInputs, sample->connections().inputCount()); ++i) {
            const auto &sources = outputs_[int(sample->input(i).type())];
            wires_.insert(vxwStringWithElementIdentifier(sample->input(i).identifier()),
                          vxwStringWithElementIdentifier(sources[choose(sources.size())]));
        }
        for (const auto &output : sample->connections().outputs())
            outputs_[int(output->type())].push_back(output->identifier());
    }

    /// With `mustArrive`, the last block has to follow the controls.
    void run(benchmark::State &state, bool mustArrive = false) const
    {
        const auto root = std::make_shared<RootGroup>();
        root->buildPages({QVariantMap{{"Type", "Page"}, {"Elements", elements_}, {"Connections", wires_}}});
        root->enable();
        root->pageController()->updatePages();
        const auto blocks = as<ElementPage>(root->children().front())->elements();
        auto &controls = static_cast<ControlsElement &>(*blocks.front());
        const auto change = [&] {
            controls.isOn = !controls.isOn;
            controls.requestPageUpdates();
            root->pageController()->updatePages();
            return blocks.back()->output().value();
        };
        change(); // the first works out the order of evaluation
        for (auto _ : state)
            change();
        if (mustArrive && change() == change())
            state.SkipWithError("the change did not arrive");
        state.counters["each block"] =
            benchmark::Counter(double(state.iterations()) * double(blocks.size() - 1),
                               benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
    }

private:
    QVariantList elements_;
    QVariantMap wires_;
    std::vector<quint64> outputs_[2]; ///< by their type
};

/// Side by side behind the controls, so that every block gets every change, whatever it passes on.
void changeIntoKind(benchmark::State &state)
{
    const auto index = size_t(state.range(0));
    const Kind &kind = index < plainKinds.size() ? plainKinds[index] : busyKinds[index - plainKinds.size()];
    state.SetLabel(kind.type);
    Bench bench;
    for (int i = 0; i < blockCount; ++i)
        bench.add(kind, kind.settings.contains("Input Count") ? 2 : 1, [](size_t) { return 0; });
    bench.run(state);
}
BENCHMARK(changeIntoKind)->DenseRange(0, int(plainKinds.size() + busyKinds.size()) - 1);

/// Each block feeds the next, and every change reaches the last.
void changeThroughMixedChain(benchmark::State &state)
{
    const std::vector<Kind> round{{"NOT"},
                                  {"BooleanGate"},
                                  dwell,
                                  {"OR"},
                                  constant,
                                  {"IntegerSum", oneInput},
                                  {"IntegerGate"},
                                  calibration,
                                  {"IntegerDifference", oneInput},
                                  range,
                                  {"BooleanMux"},
                                  {"AND"},
                                  constant,
                                  {"IntegerProduct", oneInput},
                                  exchange,
                                  {"IntegerMux"},
                                  {"IntegerQuotient", oneInput},
                                  {"AbsoluteValue"},
                                  selector,
                                  {"XOR"}};
    Bench bench;
    for (size_t i = 0; i < blockCount; ++i)
        bench.add(round[i % round.size()], 1, [](size_t count) { return count - 1; });
    bench.run(state, true);
}
BENCHMARK(changeThroughMixedChain);

/// Blocks of all kinds, each fed by any of those before it. Some of them see no change.
void changeThroughMixedGraph(benchmark::State &state)
{
    std::minstd_rand random(1);
    Bench bench;
    for (int i = 0; i < state.range(0); ++i)
        bench.add(plainKinds[random() % plainKinds.size()], 2,
                  [&](size_t count) { return random() % count; });
    bench.run(state);
}
BENCHMARK(changeThroughMixedGraph)->Arg(blockCount)->Arg(10 * blockCount);

} // namespace

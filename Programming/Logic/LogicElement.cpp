#include "Programming/Logic/LogicElement.h"

#include "Basics/Localizers.h"
#include "Programming/Wiring/ConnectionController.h"

#include <algorithm>

using namespace Platform;

const NotificationName LogicElementChanged{"LogicElementChanged"};

namespace
{
constexpr quint64 fewestInputs = 2;
constexpr quint64 mostInputs = 5;
} // namespace

const Setting LogicElement::settings[] = {
    {.key = "Input Count",
     .field = &LogicElement::inputCount_,
     .minimum = Limit{1},
     .maximum = Limit{mostInputs},
     .touches = Points},
};

const ElementClass LogicElement::classObject{"LogicElement",
                                             ActionElement::classObject,
                                             nullptr,
                                             {.colors = BlockColors::Logic,
                                              .outputs = {binaryPoint},
                                              .settings = settings,
                                              .changed = &LogicElementChanged}};
const ElementClass LogicGateElement::classObject{"LogicGateElement", LogicElement::classObject, nullptr, {}};

const ElementClass LogicANDElement::classObject{
    "LogicANDElement",
    LogicGateElement::classObject,
    makeElement<LogicANDElement>,
    {.type = "AND", .name = "AND", .icon = "ElementIcon/LogicAND"}};
const ElementClass LogicNOTElement::classObject{
    "LogicNOTElement",
    LogicElement::classObject,
    makeElement<LogicNOTElement>,
    {.type = "NOT", .name = "NOT", .icon = "ElementIcon/LogicNOT"}};
const ElementClass LogicORElement::classObject{"LogicORElement",
                                               LogicGateElement::classObject,
                                               makeElement<LogicORElement>,
                                               {.type = "OR", .name = "OR", .icon = "ElementIcon/LogicOR"}};
const ElementClass LogicXORElement::classObject{
    "LogicXORElement",
    LogicGateElement::classObject,
    makeElement<LogicXORElement>,
    {.type = "XOR", .name = "XOR", .icon = "ElementIcon/LogicXOR"}};

void doCloseUpInputWires(ActionElement &element, size_t count)
{
    ConnectionController *controller = element.connectionController();
    if (!controller || count >= element.connections().inputCount())
        return;
    // The first unconnected inputs go; where that is not enough, the last wires do.
    std::vector<OutputConnection *> sources;
    for (const auto &each : element.connections().inputs())
        sources.push_back(each->outputConnection());
    while (sources.size() > count) {
        const auto unconnected = std::ranges::find(sources, nullptr);
        sources.erase(unconnected != sources.end() ? unconnected : sources.end() - 1);
    }
    sources.resize(element.connections().inputCount());

    ConnectionController::Changes changes;
    for (size_t i = 0; i < sources.size(); ++i)
        changes.push_back({&element.input(i), sources[i]});
    controller->doChangeWires(changes);
}

std::span<const ConnectionRow> LogicElement::inputRows() const
{
    return evenlySpacedInputs<ConnectionType::Binary>(inputCount_);
}

bool LogicElement::doChange(const QString &property, const QVariant &value)
{
    if (property != "Input Count")
        return ActionElement::doChange(property, value);
    const quint64 count = unsignedIntValue(value).value_or(0);
    if (count < fewestInputs || count > mostInputs)
        return false;
    const Pass::Change change;
    doCloseUpInputWires(*this, count);
    return ActionElement::doChange(property, value);
}

bool LogicGateElement::updateOutputValue(bool actionsEnabled)
{
    const auto &inputs = connections().inputs();
    if (const size_t count = connections().inputCount(); count < fewestInputs || count > mostInputs)
        return false;
    bool isConnected = false;
    bool isFresh = false;
    int zeros = 0;
    int ones = 0;
    for (auto input = inputs.rbegin(); input != inputs.rend(); ++input) {
        if (!(*input)->outputConnection())
            continue;
        isConnected = true;
        isFresh |= (*input)->isFresh();
        const qint32 value = (*input)->value();
        if (value == noValue)
            return isFresh && setResult(noValue, actionsEnabled);
        zeros += value == 0;
        ones += value == 1;
    }
    if (!isConnected)
        return setResult(0, actionsEnabled);
    return isFresh && setResult(result(zeros, ones), actionsEnabled);
}

QStringList LogicGateElement::settingsLines() const
{
    return LogicElement::settingsLines() << localized("Number of Inputs: %lu", inputCount());
}

bool LogicNOTElement::doChange(const QString &property, const QVariant &value)
{
    return property != "Input Count" && ActionElement::doChange(property, value);
}

bool LogicNOTElement::updateOutputValue(bool actionsEnabled)
{
    if (!input().outputConnection())
        return setResult(0, actionsEnabled);
    if (!input().isFresh())
        return false;
    const quint32 value = quint32(input().value());
    return setResult(value <= 1 ? qint32(value ^ 1) : noValue, actionsEnabled);
}

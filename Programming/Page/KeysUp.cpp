#include "Programming/Page/KeysUp.h"

#include "Programming/Page/ActionElement.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

std::optional<qint32> valueWith(const InputConnection &input, const OtherOutput &otherOutput)
{
    const OutputConnection *const source = input.outputConnection();
    if (!source)
        return {};
    std::unordered_map<const OutputConnection *, qint32> values;
    std::unordered_set<ActionElement *> found{&source->element()};
    std::vector<ActionElement *> open{&source->element()}, changed;
    while (!open.empty()) {
        ActionElement *const each = open.back();
        open.pop_back();
        if (const auto value = otherOutput(*each)) {
            values[&each->output()] = *value;
            changed.push_back(each);
        } else if (each->heldBy() != ActionElement::HeldBy::Nothing) {
            for (ActionElement *feeding : each->connections().conditionElements())
                if (feeding && found.insert(feeding).second)
                    open.push_back(feeding);
        }
    }
    if (changed.empty())
        return {};

    const Pass::Settling settling;
    const auto valueOf = [&](const OutputConnection &output) {
        const auto value = values.find(&output);
        return value == values.end() ? output.carriedValue() : value->second;
    };
    // Each key keeps its order, for all that ask about it.
    EvaluationOrder::Pointer order = changed.front()->downstream();
    for (ActionElement *each : changed)
        if (!order->numberOf(*each))
            order = order->joinedBy(*each);
    std::vector<EvaluationOrder::Step> steps;
    for (ActionElement *each : found)
        if (const quint32 number = order->numberOf(*each))
            steps.push_back({each, number});
    std::sort(steps.begin(), steps.end());
    for (const EvaluationOrder::Step &step : steps) {
        const ElementConnections &points = step.element->connections();
        if (step.element->heldBy() == ActionElement::HeldBy::Nothing ||
            values.contains(points.outputAtIndex(0)))
            continue;
        std::vector<qint32> inputs;
        bool isOther = false;
        for (const auto &each : points.inputs()) {
            const OutputConnection *feeding = each->outputConnection();
            inputs.push_back(feeding ? valueOf(*feeding) : each->value());
            isOther |= inputs.back() != each->value();
        }
        if (!isOther)
            continue;
        const std::vector<qint32> outputs = step.element->outputsFor(inputs);
        for (size_t i = 0; i < outputs.size(); ++i)
            values[points.outputAtIndex(i)] = outputs[i];
    }
    return valueOf(*source);
}

std::optional<qint32> valueWithKeysUp(const InputConnection &input)
{
    return valueWith(input, &ActionElement::outputWithKeyUp);
}

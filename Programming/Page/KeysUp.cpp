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

namespace
{

/// Who can still change the output of a block, the strongest last.
enum class ChangedBy { Itself, Nobody, Applications, Somebody };
using Known = std::unordered_map<const ActionElement *, ChangedBy>;

bool isLatch(const ActionElement &block)
{
    return block.connections().inputCount() && block.heldBy() == ActionElement::HeldBy::Nothing;
}

ChangedBy changedBy(const ActionElement &block, Known &known)
{
    const auto [found, isNew] = known.try_emplace(&block, ChangedBy::Itself);
    ChangedBy &answer = found->second; // it stays where it is, while others come
    if (!isNew)
        return answer;
    std::optional<ChangedBy> last;
    for (const auto &input : block.connections().inputs()) {
        const OutputConnection *source = input->outputConnection();
        if (!source)
            continue;
        ChangedBy its = changedBy(source->element(), known);
        if (its == ChangedBy::Nobody && !input->value() && block.needsAllInputs())
            return answer = ChangedBy::Nobody;
        // An application may turn a Toggle OFF, but it was none that turned it ON.
        if (last && its == ChangedBy::Applications && isLatch(block))
            its = ChangedBy::Nobody;
        last = std::max(last.value_or(its), its);
    }
    const auto holder = block.heldBy();
    if (last)
        return answer = *last;
    if (const auto isAway = block.isAway(); isAway && holder != ActionElement::HeldBy::Absence)
        return answer = *isAway && holder != ActionElement::HeldBy::Control ? ChangedBy::Nobody
                                                                            : ChangedBy::Somebody;
    const bool isConstant = block.connections().inputCount() && !isLatch(block);
    return answer = isConstant ? ChangedBy::Nobody : ChangedBy::Applications;
}

} // namespace

LeftOver leftOver(const InputConnection &input, bool wasOn)
{
    using enum ActionElement::HeldBy;
    const OutputConnection *source = input.outputConnection();
    if (!source || !source->element().connections().inputCount())
        return LeftOver::None; // a key itself
    Known known;
    const auto withoutThose = valueWith(input, [&](const ActionElement &block) -> std::optional<qint32> {
        if (!isLatch(block) || changedBy(block, known) != ChangedBy::Nobody)
            return {};
        const qint32 value = wasOn ? 0 : block.outputAfterStart();
        return value == block.output().value() ? std::nullopt : std::optional(value);
    });
    if (!withoutThose)
        return LeftOver::None;
    if (*withoutThose)
        return LeftOver::Part;

    // Keys that are down would come up. Who has just started it could also switch one Toggle, or move a lever
    // back.
    std::vector<const ActionElement *> switches;
    bool isCounted = false;
    const auto endsWith = [&](const ActionElement *switched) {
        return valueWith(input, [&](const ActionElement &block) -> std::optional<qint32> {
                   const bool isSwitch = isLatch(block);
                   const auto keyUp = block.outputWithKeyUp();
                   if (keyUp || !(isSwitch ? changedBy(block, known) == ChangedBy::Somebody
                                           : block.heldBy() == Control))
                       // What tells that a device has gone goes on until that is back.
                       return block.heldBy() == Absence && block.isAway() ? std::optional(1) : keyUp;
                   if (switched == &block)
                       return isSwitch ? !block.output().value() : block.outputAtRest();
                   if (switched)
                       return {};
                   switches.push_back(&block);
                   isCounted |= isSwitch && block.output().type() != ConnectionType::Binary;
                   return 0;
               }) == 0;
    };
    const bool hasEnd =
        endsWith(nullptr) || (!wasOn && (isCounted || std::ranges::any_of(switches, endsWith)));
    return hasEnd ? LeftOver::Part : LeftOver::All;
}

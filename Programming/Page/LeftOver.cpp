#include "Programming/Page/LeftOver.h"

#include "Programming/Page/ActionElement.h"
#include "Programming/Page/KeysUp.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <vector>

namespace
{

/// Who can still change the output of a block, the strongest last. A block that feeds itself has no say in
/// it.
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
    if (last)
        return answer = *last;
    const auto holder = block.heldBy();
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

#pragma once

#include <QtGlobal>

#include <memory>
#include <span>
#include <vector>

class ActionElement;

/// The blocks of a page that changes reach, in the order in which they are evaluated: each comes after all
/// that feed it. The block that changed has the number 1, and every other one more than the longest way to
/// it.
///
/// Orders follow from the wiring alone, so they are worked out when it has changed, and kept.
class EvaluationOrder
{
public:
    struct Step {
        ActionElement *element;
        quint32 number;
    };
    using Pointer = std::shared_ptr<const EvaluationOrder>;

    /// The order after a change of one block, or of several that are numbered one after another; a block that
    /// an earlier one has numbered is passed over.
    static Pointer from(std::span<ActionElement *const> triggers);

    /// This order, with what a change of another block reaches.
    Pointer joinedBy(ActionElement &trigger) const;
    /// This order without a block that left the page.
    Pointer without(const ActionElement &element) const;

    const std::vector<Step> &steps() const { return steps_; }
    /// 0 when the block has none.
    quint32 numberOf(const ActionElement &element) const;

private:
    static Pointer numbered(std::vector<Step> steps, std::span<ActionElement *const> triggers);

    struct Joined {
        ActionElement *trigger;
        quint64 wiring;
        Pointer order;
    };

    std::vector<Step> steps_;
    mutable std::vector<Joined> joined_; ///< what `joinedBy` worked out before
};

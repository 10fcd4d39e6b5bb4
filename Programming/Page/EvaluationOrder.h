#pragma once

#include <QtGlobal>

#include <span>
#include <unordered_map>
#include <vector>

class ActionElement;

/// The blocks of a page that changes reach, in the order in which they are evaluated: each comes after all
/// that feed it. The block that changed has the number 1, and every other one more than the longest way to
/// it. A block that feeds the very Modifier by which it is gated, through other layers, doesn't wait for it.
///
/// Orders follow from the wiring alone, so they are worked out when it has changed, and kept.
class EvaluationOrder
{
public:
    struct Step {
        ActionElement *element;
        quint32 number;

        bool operator<(const Step &other) const;
    };

    /// Shares an order. Every pass copies some, and orders stay on the main thread, so it counts without a
    /// lock.
    class Pointer
    {
    public:
        Pointer(const EvaluationOrder *order = nullptr) : order_(order)
        {
            if (order_)
                ++order_->references_;
        }
        Pointer(const Pointer &other) : Pointer(other.order_) {}
        ~Pointer()
        {
            if (order_ && !--order_->references_)
                order_->destroy();
        }
        Pointer &operator=(Pointer other)
        {
            std::swap(order_, other.order_);
            return *this;
        }

        explicit operator bool() const { return order_; }
        const EvaluationOrder *get() const { return order_; }
        const EvaluationOrder *operator->() const { return order_; }

    private:
        const EvaluationOrder *order_;
    };

    /// The order after a change of one block, or of several that are numbered one after another; a block that
    /// an earlier one has numbered is passed over.
    static Pointer from(std::span<ActionElement *const> triggers);

    /// This order, with what changes of other blocks reach.
    Pointer joinedBy(const std::vector<ActionElement *> &triggers) const;
    /// This order without a block that left the page.
    Pointer without(const ActionElement &element) const;

    const std::vector<Step> &steps() const { return steps_; }
    /// Evaluates the blocks in turn, but for stretches at which nothing can have arrived.
    void evaluate(bool actionsEnabled) const;
    /// 0 when the block has none.
    quint32 numberOf(const ActionElement &element) const;

private:
    explicit EvaluationOrder(std::vector<Step> steps) : steps_(std::move(steps)) {}
    void destroy() const;
    static Pointer numbered(std::vector<Step> steps, std::span<ActionElement *const> triggers);

    struct Joined {
        std::vector<ActionElement *> triggers;
        quint64 wiring;
        Pointer order;
    };

    /// Some steps in a row, which are evaluated or passed over together: asking each would cost as much as
    /// evaluating it.
    struct Stretch {
        size_t lastFed = 0; ///< the last stretch that one of its blocks feeds
        bool needsFreshInput = true;
    };
    static constexpr size_t stretchLength = 16;
    void findStretches() const;

    std::vector<Step> steps_;
    mutable std::vector<Stretch> stretches_;
    mutable std::unordered_map<const ActionElement *, quint32>
        places_; ///< in `steps_`; made with the stretches
    mutable quint32 references_ = 0;
    mutable std::vector<Joined> joined_; ///< what `joinedBy` worked out before
};

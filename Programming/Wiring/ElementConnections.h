#pragma once

#include "Programming/Wiring/SingleConnection.h"

#include <memory>
#include <span>

/// The inputs and outputs of a block. A point's identifier is made from its place here, so points are only
/// ever added to and removed from the end.
class ElementConnections
{
public:
    explicit ElementConnections(ActionElement &element) : element_(element) {}

    /// Makes the points fit the rows, and tells the page of those that came and went.
    void describe(std::span<const ConnectionRow> inputs, std::span<const ConnectionRow> outputs);

    size_t inputCount() const { return size_t(inputs_.size()); }
    size_t outputCount() const { return size_t(outputs_.size()); }
    /// Null beyond the last.
    InputConnection *inputAtIndex(size_t index) const
    {
        return index < size_t(inputs_.size()) ? inputs_[index].get() : nullptr;
    }
    OutputConnection *outputAtIndex(size_t index) const
    {
        return index < size_t(outputs_.size()) ? outputs_[index].get() : nullptr;
    }
    using Inputs = QVarLengthArray<std::unique_ptr<InputConnection>, 2>;
    using Outputs = QVarLengthArray<std::unique_ptr<OutputConnection>, 1>;
    const Inputs &inputs() const { return inputs_; }
    const Outputs &outputs() const { return outputs_; }

    /// The points take their identifiers from their block's.
    void rebuildIdentifiers();

    void registerConnections();
    void unregisterConnections();
    void useUpInputs();

    InputConnection *inputConnectionHitAtWorkspaceLocation(const QPointF &location) const;
    OutputConnection *outputConnectionHitAtWorkspaceLocation(const QPointF &location) const;

    /// Whether this block's points, from the first, fit the other's from the given one on, type by type;
    /// occupied ones only when allowed.
    bool inputsMatchOutputsOf(const ElementConnections &other, size_t atOutputIndex,
                              bool allowOccupied) const;
    bool outputsMatchInputsOf(const ElementConnections &other, size_t atInputIndex, bool allowOccupied) const;

    /// For each input the block that feeds it, or null.
    std::vector<ActionElement *> conditionElements() const;
    /// Each block that this one feeds, once.
    std::vector<ActionElement *> clientElements() const;

private:
    ActionElement &element_;
    Inputs inputs_;
    Outputs outputs_;
};

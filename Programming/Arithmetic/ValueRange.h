#pragma once

#include "Programming/Page/ActionElement.h"

#include <algorithm>
#include <cmath>

/// What a block expects to put out. It is an estimate, for scaling and for showing; reals keep sums and
/// products of ranges from overflowing.
struct ValueRange {
    double minimum = 0;
    double maximum = 0;

    static ValueRange between(double one, double other)
    {
        return {std::min(one, other), std::max(one, other)};
    }
    ValueRange united(const ValueRange &other) const
    {
        return {std::min(minimum, other.minimum), std::max(maximum, other.maximum)};
    }
    /// The nearest values that a wire can carry.
    void get(qint32 &least, qint32 &most) const
    {
        constexpr double largest = std::numeric_limits<qint32>::max();
        least = qint32(std::round(std::clamp(minimum, -largest, largest)));
        most = qint32(std::round(std::clamp(maximum, -largest, largest)));
    }
};

/// What is assumed where nobody can tell, as in a loop of wires.
inline constexpr ValueRange unknownRange{0, 255};

/// The range of the block that feeds the input. A block whose own range depends on it first makes sure that
/// it does not feed itself.
inline ValueRange sourceRange(const InputConnection &input, const ValueRange &unwired = {})
{
    if (!input.outputConnection())
        return unwired;
    const ActionElement &source = input.outputConnection()->element();
    return {double(source.minimumOutputValue()), double(source.maximumOutputValue())};
}

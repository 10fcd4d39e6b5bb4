#pragma once

#include <algorithm>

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
};

/// What is assumed where nobody can tell, as in a loop of wires.
inline constexpr ValueRange unknownRange{0, 255};

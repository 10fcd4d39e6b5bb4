#pragma once

#include <QVariant>

#include <optional>
#include <vector>

/// So many integers from one on.
struct VXIntRange {
    qint64 location = 0;
    quint64 length = 0;

    /// The first that is beyond it.
    qint64 end() const { return location + qint64(length); }
    bool operator==(const VXIntRange &) const = default;
};

/// "{ location, length }"
QString StringFromIntRange(const VXIntRange &range);
/// (0, 0) for a text that is no range.
VXIntRange IntRangeFromString(const QString &text);

/// A set of integers, kept as ascending ranges that don't touch. A document may hold empty ranges; they are
/// written back, and add no member.
class IntValueSet
{
public:
    /// Nothing, after a line in the log, when the dictionary holds something else.
    static std::optional<IntValueSet> valueSetWithDictionary(const QVariantMap &dictionary);
    QVariantMap dictRepresentation() const;

    const std::vector<VXIntRange> &ranges() const { return ranges_; }
    quint64 count() const;
    bool containsIndex(qint64 value) const
    {
        const auto range = firstEndingAbove(value);
        return range != ranges_.end() && range->location <= value;
    }
    std::optional<qint64> firstIndex() const { return indexAtIndex(0); }
    std::optional<qint64> lastIndex() const { return indexAtIndex(count() - 1); }
    /// The member at that place, counted from 0.
    std::optional<qint64> indexAtIndex(quint64 place) const;
    /// The smallest members.
    std::vector<qint64> getIndexes(size_t maxCount) const;

    void addIndex(qint64 value) { addIndexesInRange({value, 1}); }
    void removeIndex(qint64 value) { removeIndexesInRange({value, 1}); }
    void addIndexesInRange(VXIntRange added);
    void removeIndexesInRange(const VXIntRange &removed);
    void addIndexes(const IntValueSet &others);
    void removeIndexes(const IntValueSet &others);

    bool operator==(const IntValueSet &) const = default;

private:
    std::vector<VXIntRange>::const_iterator firstEndingAbove(qint64 value) const
    {
        return std::partition_point(ranges_.begin(), ranges_.end(),
                                    [&](const VXIntRange &range) { return range.end() <= value; });
    }

    std::vector<VXIntRange> ranges_;
};

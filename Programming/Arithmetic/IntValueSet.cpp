#include "Programming/Arithmetic/IntValueSet.h"

#include "Platform/Log.h"
#include "Platform/PropertyLists/Values.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Platform;

QString StringFromIntRange(const VXIntRange &range)
{
    return formatted("{ %ld, %lu }", range.location, range.length);
}

VXIntRange IntRangeFromString(const QString &text)
{
    static const QRegularExpression form(R"(^\s*\{\s*([-+]?\d+)\s*,\s*\+?(\d+))");
    const auto match = form.match(text);
    if (!match.hasMatch())
        return {};
    // No further than the values that wires carry.
    constexpr double beyond = 0x80000000;
    const double location = std::clamp(match.captured(1).toDouble(), -beyond, beyond - 1);
    return {qint64(location), quint64(std::min(match.captured(2).toDouble(), beyond - location))};
}

std::optional<IntValueSet> IntValueSet::valueSetWithDictionary(const QVariantMap &dictionary)
{
    const QVariant texts = dictionary.value("Range Array");
    if (texts.isValid() && !isArray(texts)) {
        logNotA("object", "list");
        return {};
    }
    IntValueSet set;
    for (const QVariant &text : texts.toList())
        if (isString(text))
            set.addIndexesInRange(IntRangeFromString(text.toString()));
    return set;
}

QVariantMap IntValueSet::dictRepresentation() const
{
    QVariantList texts;
    for (const VXIntRange &range : ranges_)
        texts << StringFromIntRange(range);
    return {{"Range Array", texts}};
}

quint64 IntValueSet::count() const
{
    quint64 count = 0;
    for (const VXIntRange &range : ranges_)
        count += range.length;
    return count;
}

std::optional<qint64> IntValueSet::indexAtIndex(quint64 place) const
{
    for (const VXIntRange &range : ranges_) {
        if (place < range.length)
            return range.location + qint64(place);
        place -= range.length;
    }
    return {};
}

std::vector<qint64> IntValueSet::getIndexes(size_t maxCount) const
{
    std::vector<qint64> members;
    for (const VXIntRange &range : ranges_)
        for (qint64 each = range.location; each < range.end() && members.size() < maxCount; ++each)
            members.push_back(each);
    return members;
}

void IntValueSet::addIndexesInRange(VXIntRange added)
{
    const auto first = firstEndingAbove(added.location - 1);
    auto last = first;
    for (; last != ranges_.end() && last->location <= added.end(); ++last) {
        const qint64 location = std::min(added.location, last->location);
        added = {location, quint64(std::max(added.end(), last->end()) - location)};
    }
    ranges_.insert(ranges_.erase(first, last), added);
}

void IntValueSet::removeIndexesInRange(const VXIntRange &removed)
{
    if (!removed.length)
        return;
    std::vector<VXIntRange> rest;
    const auto first = firstEndingAbove(removed.location);
    auto last = first;
    for (; last != ranges_.end() && last->location < removed.end(); ++last) {
        if (last->location < removed.location)
            rest.push_back({last->location, quint64(removed.location - last->location)});
        if (last->end() > removed.end())
            rest.push_back({removed.end(), quint64(last->end() - removed.end())});
    }
    ranges_.insert(ranges_.erase(first, last), rest.begin(), rest.end());
}

void IntValueSet::addIndexes(const IntValueSet &others)
{
    for (const VXIntRange &range : std::vector(others.ranges_))
        addIndexesInRange(range);
}

void IntValueSet::removeIndexes(const IntValueSet &others)
{
    for (const VXIntRange &range : std::vector(others.ranges_))
        removeIndexesInRange(range);
}

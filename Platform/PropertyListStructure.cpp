#include "Platform/PropertyListStructure.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <vector>

namespace Platform
{

namespace
{

/// A binary list is "bplist00", the objects, a table of their offsets and a trailer. Arrays and dictionaries
/// hold the numbers of their members, so an object can have many places in the list, or even hold itself.
class BinaryList
{
public:
    explicit BinaryList(QByteArrayView data) : data_(data) {}

    const char *problem()
    {
        constexpr quint64 trailerSize = 32;
        if (quint64(data_.size()) < firstObject + trailerSize)
            return "it is cut off";
        const quint64 trailer = data_.size() - trailerSize;
        offsetSize_ = byteAt(trailer + 6);
        referenceSize_ = byteAt(trailer + 7);
        table_ = numberAt(trailer + 24, 8);
        const quint64 count = numberAt(trailer + 8, 8);
        if (offsetSize_ < 1 || offsetSize_ > 8 || referenceSize_ < 1 || referenceSize_ > 8 ||
            table_ > trailer || count > (trailer - table_) / offsetSize_)
            return "its table of objects is damaged";

        extents_.resize(count);
        const Extent all = extentOf(numberAt(trailer + 16, 8), 0);
        // A list may be much larger than its file only when long texts or whole branches have many places.
        if (!problem_ && all.bytes > bytesOfObject * data_.size() + (256 << 20))
            return "it is too large";
        return problem_;
    }

private:
    static constexpr quint64 firstObject = 8;
    static constexpr quint64 bytesOfObject = 250;

    /// What an object and all below it take when each place gets a copy.
    struct Extent {
        quint64 bytes = 0;
        int height = 1;
    };
    static constexpr quint64 unfinished = std::numeric_limits<quint64>::max();

    quint8 byteAt(quint64 at) const { return data_[at]; }

    quint64 numberAt(quint64 at, int size) const
    {
        quint64 number = 0;
        for (int i = 0; i < size; ++i)
            number = number << 8 | byteAt(at + i);
        return number;
    }

    Extent fail(const char *problem)
    {
        problem_ = problem;
        return {};
    }

    Extent extentOf(quint64 object, int depth)
    {
        if (object >= extents_.size())
            return fail("it refers to an object that it doesn't have");
        Extent &extent = extents_[object];
        if (extent.bytes == unfinished)
            return fail("an object holds itself");
        if (depth + extent.height > deepestPropertyList)
            return fail("it is nested too deeply");
        if (extent.bytes == 0) {
            extent.bytes = unfinished;
            extent = measured(numberAt(table_ + object * offsetSize_, offsetSize_), depth);
        }
        return extent;
    }

    Extent measured(quint64 at, int depth)
    {
        if (at < firstObject || at >= table_)
            return fail("an object lies outside the list");
        const int kind = byteAt(at) & 0xF0;
        quint64 count = byteAt(at) & 0x0F;
        ++at;
        if (kind >= 0x40 && count == 15) {
            // The count follows as an object of its own, an integer.
            const int size = 1 << (byteAt(at) & 0x0F);
            if ((byteAt(at) & 0xF0) != 0x10 || size > 8 || at + 1 + size > table_)
                return fail("the size of an object is damaged");
            count = numberAt(at + 1, size);
            at += 1 + size;
        }
        const std::optional<quint64> size = sizeOf(kind, std::min<quint64>(count, data_.size()));
        if (!size || at + *size > table_)
            return fail("an object is damaged");
        if (kind >= 0xA0)
            return withMembers(at, *size / referenceSize_, depth);
        // A text with a null character in it would end the program where it is a key.
        for (quint64 i = 0; kind == 0x60 && i < *size; i += 2)
            if (numberAt(at + i, 2) == 0)
                return fail("a text is damaged");
        return {bytesOfObject + *size, 1};
    }

    /// The bytes that an object of that kind takes in the file, or nothing when there is no such object.
    std::optional<quint64> sizeOf(int kind, quint64 count) const
    {
        switch (kind) {
        case 0x00: // booleans
            if (count == 8 || count == 9)
                return 0;
            break;
        case 0x10: // integers
            if (count <= 4)
                return 1 << count;
            break;
        case 0x20: // reals
            if (count == 2 || count == 3)
                return 1 << count;
            break;
        case 0x30: // dates
            if (count == 3)
                return 8;
            break;
        case 0x40: // data
        case 0x50: // texts in ASCII
            return count;
        case 0x60: // texts in UTF-16
            return 2 * count;
        case 0xA0: // arrays
        case 0xC0: // sets
            return count * referenceSize_;
        case 0xD0: // dictionaries
            return 2 * count * referenceSize_;
        }
        return {};
    }

    Extent withMembers(quint64 at, quint64 count, int depth)
    {
        Extent extent{bytesOfObject, 1};
        for (quint64 i = 0; i < count; ++i) {
            const Extent member = extentOf(numberAt(at + i * referenceSize_, referenceSize_), depth + 1);
            if (problem_)
                return {};
            extent.bytes = std::min(extent.bytes + member.bytes, unfinished / 2);
            extent.height = std::max(extent.height, member.height + 1);
        }
        return extent;
    }

    QByteArrayView data_;
    quint64 table_ = 0;
    int offsetSize_ = 0;
    int referenceSize_ = 0;
    std::vector<Extent> extents_;
    const char *problem_ = nullptr;
};

/// Counts the nesting. Only what surely looks the same to libplist is let through, so that no closing tag
/// that is counted here can be hidden from it: in a tag no other tag, no half of a quotation and no embedded
/// grammar.
const char *problemInXml(QByteArrayView xml)
{
    constexpr const char *damaged = "it is damaged";
    int depth = 0;
    for (qsizetype at = xml.indexOf('<'); at >= 0; at = xml.indexOf('<', at)) {
        const QByteArrayView rest = xml.sliced(at);
        const bool isComment = rest.startsWith("<!--");
        const bool isVerbatim = rest.startsWith("<![CDATA[");
        const QByteArrayView ending = isComment ? "-->" : isVerbatim ? "]]>" : ">";
        const qsizetype end = xml.indexOf(ending, at + (isComment ? 4 : isVerbatim ? 9 : 1));
        if (end < 0)
            return damaged;
        const QByteArrayView tag = xml.sliced(at + 1, end - at - 1);
        at = end + ending.size();
        if (isComment || isVerbatim)
            continue;

        if (tag.contains('<') || tag.contains('[') || tag.startsWith('?') != tag.endsWith('?') ||
            std::ranges::count(tag, '"') % 2)
            return damaged;
        if (tag.startsWith("/array") || tag.startsWith("/dict"))
            --depth;
        else if ((tag.startsWith("array") || tag.startsWith("dict")) && !tag.endsWith('/'))
            ++depth;
        if (depth < 0)
            return damaged;
        if (depth >= deepestPropertyList)
            return "it is nested too deeply";
    }
    return nullptr;
}

} // namespace

const char *problemInPropertyList(QByteArrayView data)
{
    if (data.size() > largestPropertyList)
        return "it is too large";
    return data.startsWith("bplist") ? BinaryList(data).problem() : problemInXml(data);
}

} // namespace Platform

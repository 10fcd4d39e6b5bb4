#include "Platform/PropertyLists/PropertyListStructure.h"

#include "Platform/Clock.h"

#include <QVarLengthArray>

#include <algorithm>
#include <bit>
#include <limits>
#include <optional>
#include <vector>

namespace Platform
{

namespace
{

/// A binary list is "bplist00", the objects, a table of their offsets and a trailer. Arrays and dictionaries
/// hold the numbers of their members, so an object can have many places in the list, or even hold itself.
/// Each object is read once, and its places share the value.
class BinaryList
{
public:
    explicit BinaryList(QByteArrayView data) : data_(data) {}

    /// Invalid when there is a problem.
    QVariant read()
    {
        constexpr quint64 trailerSize = 32;
        if (quint64(data_.size()) < firstObject + trailerSize || !data_.startsWith("bplist00"))
            return fail("it is cut off");
        const quint64 trailer = data_.size() - trailerSize;
        offsetSize_ = byteAt(trailer + 6);
        referenceSize_ = byteAt(trailer + 7);
        table_ = numberAt(trailer + 24, 8);
        const quint64 count = numberAt(trailer + 8, 8);
        if (offsetSize_ < 1 || offsetSize_ > 8 || referenceSize_ < 1 || referenceSize_ > 8 ||
            table_ > trailer || count > (trailer - table_) / offsetSize_)
            return fail("its table of objects is damaged");

        objects_.resize(count);
        const Item *root = objectNumbered(numberAt(trailer + 16, 8), 0);
        if (!root)
            return {};
        // Whoever walks the list comes to every place. It may be much larger than its file only when long
        // texts or whole branches have many.
        return root->bytes > 4 * bytesOfObject * data_.size() + (4 << 20) ? fail("it is too large")
                                                                          : root->value;
    }

    const char *problem = nullptr;

private:
    static constexpr quint64 firstObject = 8;
    static constexpr quint64 bytesOfObject = 250;

    struct Item {
        QVariant value;
        quint64 bytes =
            0; ///< what it and all below it would take if each place had a copy; 0 until it is begun
        int height = 1;
    };

    quint8 byteAt(quint64 at) const { return data_[at]; }

    quint64 numberAt(quint64 at, int size) const
    {
        quint64 number = 0;
        for (int i = 0; i < size; ++i)
            number = number << 8 | byteAt(at + i);
        return number;
    }

    QVariant fail(const char *found)
    {
        problem = found;
        return {};
    }

    const Item *objectNumbered(quint64 number, int depth)
    {
        Item *object = number < objects_.size() ? &objects_[number] : nullptr;
        if (!object) {
            fail("it refers to an object that it doesn't have");
        } else if (depth + object->height > deepestPropertyList) {
            fail("it is nested too deeply");
        } else if (!object->bytes) {
            object->bytes = bytesOfObject;
            object->value = valueAt(numberAt(table_ + number * offsetSize_, offsetSize_), *object, depth);
        } else if (!object->value.isValid()) {
            fail("an object holds itself");
        }
        return problem ? nullptr : object;
    }

    QVariant valueAt(quint64 at, Item &object, int depth)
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
        // Objects that lie in each other would let a short file be read many times over.
        bytesRead_ += *size;
        if (bytesRead_ > 2 * table_)
            return fail("its objects overlap");
        object.bytes += *size;

        switch (kind) {
        case Boolean:
            return count == 9;
        case Integer:
            return *size == 16 ? QVariant(numberAt(at + 8, 8)) : QVariant(qint64(numberAt(at, int(*size))));
        case Real:
            return *size == 4 ? double(std::bit_cast<float>(quint32(numberAt(at, 4))))
                              : std::bit_cast<double>(numberAt(at, 8));
        case Date:
            return dateTimeOf(std::bit_cast<double>(numberAt(at, 8)));
        case Data:
            return data_.sliced(at, *size).toByteArray();
        case Ascii:
            return checked(QString::fromUtf8(data_.sliced(at, *size)));
        case Unicode: {
            QString text(count, Qt::Uninitialized);
            for (quint64 i = 0; i < count; ++i)
                text[i] = char16_t(numberAt(at + 2 * i, 2));
            return checked(text);
        }
        default:
            return withMembers(kind, at, *size / referenceSize_, object, depth);
        }
    }

    QVariant checked(const QString &text)
    {
        return text.contains(QChar(u'\0')) ? fail("a text is damaged") : text;
    }

    enum Kind {
        Boolean = 0x00,
        Integer = 0x10,
        Real = 0x20,
        Date = 0x30,
        Data = 0x40,
        Ascii = 0x50,
        Unicode = 0x60,
        Array = 0xA0,
        Set = 0xC0,
        Dictionary = 0xD0
    };

    /// The bytes that an object of that kind takes in the file, or nothing when there is no such object.
    std::optional<quint64> sizeOf(int kind, quint64 count) const
    {
        const auto only = [](bool isSound, quint64 size) {
            return isSound ? std::optional(size) : std::nullopt;
        };
        switch (kind) {
        case Boolean:
            return only(count == 8 || count == 9, 0);
        case Integer:
            return only(count <= 4, 1 << count);
        case Real:
            return only(count == 2 || count == 3, 1 << count);
        case Date:
            return only(count == 3, 8);
        case Data:
        case Ascii:
            return count;
        case Unicode:
            return 2 * count;
        case Array:
        case Set:
            return count * referenceSize_;
        case Dictionary:
            return 2 * count * referenceSize_;
        }
        return {};
    }

    QVariant withMembers(int kind, quint64 at, quint64 count, Item &object, int depth)
    {
        QVarLengthArray<const QVariant *, 32> members;
        for (quint64 i = 0; i < count; ++i) {
            const Item *member = objectNumbered(numberAt(at + i * referenceSize_, referenceSize_), depth + 1);
            if (!member)
                return {};
            object.bytes = std::min(object.bytes + member->bytes, std::numeric_limits<quint64>::max() / 2);
            object.height = std::max(object.height, member->height + 1);
            members.append(&member->value);
        }
        if (kind != Dictionary) {
            QVariantList list;
            list.reserve(count);
            for (const QVariant *member : members)
                list.append(*member);
            return list;
        }
        std::map<QString, QVariant> dictionary;
        for (quint64 i = 0; i < count / 2; ++i) {
            if (members[i]->typeId() != QMetaType::QString)
                return fail("a key is no text");
            dictionary.insert_or_assign(dictionary.end(), members[i]->toString(), *members[count / 2 + i]);
        }
        return QVariantMap(std::move(dictionary));
    }

    QByteArrayView data_;
    quint64 table_ = 0;
    quint64 bytesRead_ = 0;
    int offsetSize_ = 0;
    int referenceSize_ = 0;
    std::vector<Item> objects_;
};

} // namespace

std::optional<QVariant> binaryPropertyList(QByteArrayView data, const char *&problem)
{
    BinaryList list(data);
    const QVariant value = list.read();
    problem = list.problem;
    return problem ? std::nullopt : std::optional(value);
}

} // namespace Platform

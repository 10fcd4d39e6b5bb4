#include "Platform/PropertyLists/PropertyList.h"

#include "Platform/Clock.h"
#include "Platform/PropertyLists/PropertyListStructure.h"
#include "Platform/PropertyLists/Values.h"

#include <QHash>
#include <QtEndian>

#include <algorithm>
#include <limits>
#include <vector>

namespace Platform
{

namespace
{

template <class Number>
void append(QByteArray &bytes, Number number)
{
    number = qToBigEndian(number);
    bytes.append(reinterpret_cast<const char *>(&number), sizeof number);
}

/// Only integers of eight bytes have a sign.
QByteArray integer(qint64 value)
{
    QByteArray object;
    if (value == quint8(value)) {
        object += '\x10';
        append(object, quint8(value));
    } else if (value == quint16(value)) {
        object += '\x11';
        append(object, quint16(value));
    } else if (value == quint32(value)) {
        object += '\x12';
        append(object, quint32(value));
    } else {
        object += '\x13';
        append(object, value);
    }
    return object;
}

QByteArray unsignedInteger(quint64 value)
{
    if (value <= quint64(std::numeric_limits<qint64>::max()))
        return integer(value);
    QByteArray object("\x14\0\0\0\0\0\0\0\0", 9);
    append(object, value);
    return object;
}

QByteArray real(char kind, double value)
{
    QByteArray object(1, kind);
    append(object, value);
    return object;
}

/// The start of an object that has a size of its own.
QByteArray sized(int kind, qsizetype count)
{
    QByteArray object(1, char(kind | std::min<qsizetype>(count, 15)));
    if (count >= 15)
        object += integer(count);
    return object;
}

QByteArray text(QString value)
{
    value.remove(QChar(u'\0')); // readers take it for the end of the text
    if (std::ranges::all_of(value, [](QChar character) { return character.unicode() < 0x80; }))
        return sized(0x50, value.size()) + value.toLatin1();
    QByteArray object = sized(0x60, value.size());
    for (const QChar character : value)
        append(object, character.unicode());
    return object;
}

/// Members are written before what holds them, so the root comes last.
class Writer
{
public:
    std::optional<QByteArray> listOf(const QVariant &root)
    {
        const quint32 last = add(root, 1);
        if (problem)
            return {};
        const quint64 table = bytes_.size();
        for (const quint64 offset : offsets_)
            append(bytes_, offset);
        bytes_.append(6, '\0');
        bytes_ += char(sizeof(quint64));
        bytes_ += char(sizeof last);
        append<quint64>(bytes_, offsets_.size());
        append<quint64>(bytes_, last);
        append(bytes_, table);
        if (bytes_.size() <= largestPropertyList)
            return bytes_;
        problem = "the value is too large";
        return {};
    }

    const char *problem = nullptr;

private:
    /// Answers the object's number.
    quint32 add(const QVariant &value, int depth)
    {
        if (depth > deepestPropertyList)
            problem = "the value is nested too deeply";
        if (problem)
            return 0;
        switch (value.typeId()) {
        case QMetaType::Bool:
            return addOnce(QByteArray(1, value.toBool() ? '\x09' : '\x08'));
        case QMetaType::Float:
        case QMetaType::Double:
            return addOnce(real('\x23', value.toDouble()));
        case QMetaType::ULong:
        case QMetaType::ULongLong:
            return addOnce(unsignedInteger(value.toULongLong()));
        case QMetaType::QString:
            return addOnce(text(value.toString()));
        case QMetaType::QByteArray:
            return addOnce(sized(0x40, value.toByteArray().size()) + value.toByteArray());
        case QMetaType::QDateTime:
            return addOnce(real('\x33', momentOf(value.toDateTime())));
        case QMetaType::QVariantList:
            return addArray(value.toList(), depth);
        case QMetaType::QVariantMap:
            return addDictionary(value.toMap(), depth);
        }
        if (isNumber(value))
            return addOnce(integer(value.toLongLong()));
        problem = "the value holds something that no property list can hold";
        return 0;
    }

    quint32 addArray(const QVariantList &members, int depth)
    {
        QByteArray object = sized(0xA0, members.size());
        for (const QVariant &member : members)
            append(object, add(member, depth + 1));
        return addObject(object);
    }

    quint32 addDictionary(const QVariantMap &members, int depth)
    {
        QByteArray object = sized(0xD0, members.size());
        for (auto member = members.keyBegin(); member != members.keyEnd(); ++member)
            append(object, addOnce(text(*member)));
        for (const QVariant &member : members)
            append(object, add(member, depth + 1));
        return addObject(object);
    }

    /// Equal values share one object. Long ones don't: a short file that stands for a large list looks like
    /// one made to fill the memory, and would not be read again.
    quint32 addOnce(const QByteArray &object)
    {
        if (object.size() > 100)
            return addObject(object);
        const auto known = known_.constFind(object);
        if (known != known_.cend())
            return *known;
        const quint32 number = addObject(object);
        known_.insert(object, number);
        return number;
    }

    quint32 addObject(const QByteArray &object)
    {
        offsets_.push_back(bytes_.size());
        bytes_ += object;
        return offsets_.size() - 1;
    }

    QByteArray bytes_ = "bplist00";
    std::vector<quint64> offsets_;
    QHash<QByteArray, quint32> known_;
};

} // namespace

std::optional<QByteArray> dataFromPropertyList(const QVariant &value, QString *problem)
{
    Writer writer;
    const std::optional<QByteArray> data = writer.listOf(value);
    if (!data && problem)
        *problem = writer.problem;
    return data;
}

} // namespace Platform

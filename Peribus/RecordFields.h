#pragma once

#include "Platform/HID/HID.h"
#include "Platform/PropertyLists/Values.h"

#include <algorithm>
#include <optional>
#include <span>
#include <variant>

/// A field that devices or elements are compared by and stored with. Devices and elements each have one table
/// of these; whatever treats all fields alike is here.
template <class Record>
struct RecordField {
    quint32 bit;
    const char *key;
    std::variant<quint32 Record::*, qint32 Record::*, bool Record::*, Platform::HIDElementType Record::*,
                 QString Record::*>
        member;
};

inline bool readValue(QString &field, const QVariant &value)
{
    field = value.toString();
    return Platform::isString(value);
}

template <class Number>
bool readValue(Number &field, const QVariant &value)
{
    const std::optional<quint32> number = Platform::unsignedIntValue(value);
    field = static_cast<Number>(number.value_or(0));
    return number.has_value();
}

inline QVariant storedValue(const QString &field) { return field.isNull() ? QVariant() : field; }
inline QVariant storedValue(Platform::HIDElementType field) { return quint32(field); }
template <class Number>
QVariant storedValue(Number field)
{
    return field;
}

template <class Record>
bool areFieldsEqual(std::span<const RecordField<Record>> table, const Record &one, const Record &other,
                    quint32 bits)
{
    const auto isEqual = [&](const RecordField<Record> &field) {
        return std::visit([&](auto member) { return one.*member == other.*member; }, field.member);
    };
    return std::ranges::all_of(table,
                               [&](const auto &field) { return !(field.bit & bits) || isEqual(field); });
}

/// Takes the fields that the dictionary has and answers their bits, or nothing when a value is of the wrong
/// kind.
template <class Record>
std::optional<quint32> readRecord(std::span<const RecordField<Record>> table, Record &record,
                                  const QVariantMap &dictionary)
{
    quint32 present = 0;
    for (const RecordField<Record> &field : table) {
        const auto value = dictionary.constFind(field.key);
        if (value == dictionary.cend())
            continue;
        if (!std::visit([&](auto member) { return readValue(record.*member, *value); }, field.member))
            return {};
        present |= field.bit;
    }
    return present;
}

template <class Record>
void writeRecord(std::span<const RecordField<Record>> table, const Record &record, QVariantMap &dictionary)
{
    for (const RecordField<Record> &field : table) {
        const QVariant value =
            std::visit([&](auto member) { return storedValue(record.*member); }, field.member);
        if (value.isValid())
            dictionary.insert(field.key, value);
    }
}

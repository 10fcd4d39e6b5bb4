#include "Output/Driver/VirtualDeviceRecords.h"

#include <QtEndian>

#include <cstdlib>

namespace
{

QByteArray head(quint64 identifier, std::initializer_list<quint32> numbers)
{
    QByteArray bytes(qsizetype(8 + 4 * numbers.size()), 0);
    qToLittleEndian(identifier, bytes.data());
    qToLittleEndian<quint32>(numbers.begin(), qsizetype(numbers.size()), bytes.data() + 8);
    return bytes;
}

quint32 numberAt(QByteArrayView record, qsizetype offset)
{
    return qFromLittleEndian<quint32>(record.data() + offset);
}

} // namespace

QByteArray VirtualDeviceDefinition::record() const
{
    const QByteArray text = name.isEmpty() ? QByteArray() : name.toUtf8() + '\0';
    return head(identifier, {vendorID, productID, usagePage, usage, quint32(descriptor.size()),
                             quint32(text.size()), reportLength, 0}) +
           descriptor + text;
}

std::optional<VirtualDeviceDefinition> VirtualDeviceDefinition::fromRecord(QByteArrayView record)
{
    if (record.size() < headLength)
        return {};
    const qsizetype descriptorLength = numberAt(record, 24);
    const qsizetype nameLength = numberAt(record, 28);
    if (record.size() != headLength + descriptorLength + nameLength)
        return {};
    return VirtualDeviceDefinition{
        .identifier = qFromLittleEndian<quint64>(record.data()),
        .vendorID = numberAt(record, 8),
        .productID = numberAt(record, 12),
        .usagePage = numberAt(record, 16),
        .usage = numberAt(record, 20),
        .reportLength = numberAt(record, 32),
        .descriptor = record.sliced(headLength, descriptorLength).toByteArray(),
        .name = QString::fromUtf8(record.last(nameLength).chopped(nameLength ? 1 : 0))};
}

QByteArray VirtualDeviceReport::record() const
{
    return head(identifier, {quint32(bytes.size()), 0}).append(bytes);
}

std::optional<VirtualDeviceReport> VirtualDeviceReport::fromRecord(QByteArrayView record)
{
    if (record.size() < headLength || record.size() != headLength + numberAt(record, 8))
        return {};
    return VirtualDeviceReport{qFromLittleEndian<quint64>(record.data()), record.sliced(headLength)};
}

QString serialNumberFromIdentifier(quint64 identifier) { return QString::number(identifier, 16).toUpper(); }

quint64 identifierFromSerialNumber(const QString &serialNumber)
{
    return std::strtoull(qPrintable(serialNumber), nullptr, 16);
}

#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// What the master driver is told of virtual devices. All numbers in the records are little-endian.

struct VirtualDeviceDefinition {
    /// The part of the record that says which device it is.
    static constexpr qsizetype headLength = 40;

    quint64 identifier = 0;
    quint32 vendorID = 0;
    quint32 productID = 0;
    quint32 usagePage = 0;
    quint32 usage = 0;
    quint32 reportLength = 0;
    QByteArray descriptor = {};
    QString name = {};

    QByteArray record() const;
    /// Nothing when the record is not as long as it says.
    static std::optional<VirtualDeviceDefinition> fromRecord(QByteArrayView record);
};

/// An input report, or the reporting policy, which has one byte for each of the report's.
struct VirtualDeviceReport {
    static constexpr qsizetype headLength = 16;

    /// How the driver passes a byte of the report on.
    enum Policy : char {
        Value = 0,
        State = 1,
        Step = 4,  ///< a distance that stands in one report only
        Motion = 5 ///< a distance that later reports repeat without meaning it
    };

    quint64 identifier = 0;
    QByteArrayView bytes;

    QByteArray record() const;
    static std::optional<VirtualDeviceReport> fromRecord(QByteArrayView record);
};

/// The serial number that a virtual device shows, and the way back; 0 for a text that starts with no
/// hexadecimal digit.
QString serialNumberFromIdentifier(quint64 identifier);
quint64 identifierFromSerialNumber(const QString &serialNumber);

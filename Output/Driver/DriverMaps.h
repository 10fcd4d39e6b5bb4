#pragma once

#include <QList>
#include <QMap>
#include <QPointF>

/// How the driver changes the reports of a virtual device before the system gets them. As it is made, it
/// changes nothing.
struct DriverMaps {
    /// From a key or button to the one that it acts like; where the device has none such, it does nothing.
    using Usages = QMap<quint32, quint32>;
    static constexpr quint32 usageKey(quint32 page, quint32 usage) { return page << 16 | (usage & 0xFFFF); }

    /// What X, Y, Z and the wheel move: one of these four, reversed when negative, or nothing for 0.
    using Axes = QList<qint32>;
    static inline const Axes normalAxes = {0x30, 0x31, 0x32, 0x38};

    /// The units of acceleration curves are inches a second: x of the hand, y of the pointer. These say what
    /// that is in a report.
    static constexpr double reportsPerSecond = 67;
    static constexpr double countsPerInch = 400;
    static constexpr double pointsPerInch = 96;

    Usages keyboardUsages;
    QList<QPointF> acceleration; ///< by rising x; without points distances stay as they are
    Usages buttons;
    Axes axes = normalAxes;

    /// By cookie. No map of the driver: these are written to a device that keeps settings of its own.
    QMap<quint32, qint32> features;
};

#pragma once

#include <QVariant>

#include <array>

/// What the system's own service for keyboards and mice tells of itself. A system without the service has the
/// usual acceleration.

/// A property of the service, or of its "HIDParameters".
QVariant hidSystemProperty(const QString &key);

/// Accelerations are fixed-point numbers with 16 bits after the point. These are the standard steps.
inline constexpr std::array<qint32, 10> hidMouseAccelerationValues = {
    0, 0x2000, 0x5000, 0x8000, 0xB000, 0xE000, 0x10000, 0x18000, 0x20000, 0x30000};
qint32 hidMouseAcceleration();
/// The place of the nearest of the values above; the lower one of two that are as near.
int hidMouseAccelerationIndex();

#pragma once

#include "Programming/VirtualDevices/VirtualDevice.h"

extern const Platform::NotificationName VirtualMouseChanged;
extern const Platform::NotificationName VirtualJoystickChanged;
extern const Platform::NotificationName VirtualPointerChanged;

/// Buttons, and distances for X, Y, the wheel and Z.
class VirtualMouse : public VirtualDevice
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    VirtualMouse();
    QByteArray reportingPolicy() const override;

private:
    static const Setting settings[];
    QByteArray reportDescriptor() const override;
    bool hasInitialReport() const override { return true; }
    bool isRefusedInEditor(quint32 page, quint32 usage) const override;
    bool takeValue(qint64 value, quint32 page, quint32 usage) override;

    quint64 buttonCount_ = 5;
    bool hasScrollWheel_ = true;
    bool hasZAxis_ = false;
};

/// Buttons, axes that all go from 0 to one maximum, and a hat switch.
class VirtualJoystick : public VirtualDevice
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    VirtualJoystick();
    QByteArray reportingPolicy() const override;
    qint32 restingValue(quint32 page, quint32 usage) const override;

private:
    static const Setting settings[];
    QByteArray reportDescriptor() const override;
    QByteArray restingReport() const override;
    bool hasInitialReport() const override { return true; }
    bool takeValue(qint64 value, quint32 page, quint32 usage) override;
    /// Whether it has X, Y, Z, Rx, Ry, Rz and the slider, whose usages follow each other.
    std::array<bool, 7> axes() const;
    /// As much of the setting as an axis can hold.
    qint64 highestAxisValue() const;

    quint64 buttonCount_ = 20;
    bool hasHatswitch_ = true;
    bool hasSlider_ = true;
    bool hasRXAxis_ = false;
    bool hasRYAxis_ = false;
    bool hasRZAxis_ = false;
    bool hasZAxis_ = false;
    qint64 maximumAxisValue_ = 255;
};

/// A tablet with a pen. A new one covers the first screen.
class VirtualPointer : public VirtualDevice
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    VirtualPointer();
    QByteArray reportingPolicy() const override;

private:
    static const Setting settings[];
    QByteArray reportDescriptor() const override;
    QByteArray restingReport() const override;
    bool isRefusedInEditor(quint32 page, quint32 usage) const override;
    bool takeValue(qint64 value, quint32 page, quint32 usage) override;
    bool sendUntilSeen();
    // Which of them it has, in the order of the report.
    std::array<bool, 3> switches() const { return {true, hasBarrelSwitch_, hasEraserSwitch_}; }
    std::array<bool, 5> values() const;

    bool hasBarrelSwitch_ = true;
    bool hasEraserSwitch_ = true;
    bool hasBarrelPressure_ = false;
    bool hasTipPressure_ = false;
    bool hasXTilt_ = false;
    bool hasYTilt_ = false;
    bool hasTwist_ = false;
    qint32 xAxisMinimum_ = 0;
    qint32 xAxisMaximum_ = 0;
    qint32 yAxisMinimum_ = 0;
    qint32 yAxisMaximum_ = 0;
};

/// A mouse that is there and never reports.
class VirtualTest : public VirtualDevice
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    VirtualTest();

private:
    QByteArray reportDescriptor() const override;
    bool takeValue(qint64, quint32, quint32) override { return true; }
};

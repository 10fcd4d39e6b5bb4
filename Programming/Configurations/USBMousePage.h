#pragma once

#include "Programming/Configurations/ControllerPage.h"
#include "Programming/Configurations/MouseAccelerationCurve.h"

/// After every change of a mouse page's settings.
extern const Platform::NotificationName MousePageChanged;

/// The configuration of a mouse. It adds the properties "Custom" (whether its own curve is used),
/// "Acceleration Curve" (a curve's dictionary), and "XAxisUsage", "YAxisUsage", "ZAxisUsage" and
/// "ScrollUsage": the usage of what the axis moves, negative to reverse it, 0 for nothing.
class USBMousePage : public ControllerPage
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    static constexpr quint32 buttonPage = 9;

    USBMousePage();

    MouseAccelerationCurve accelerationCurve() const;
    void doChangeAccelerationCurveTo(const MouseAccelerationCurve &curve);
    bool useCustomAcceleration() const { return useCustomAcceleration_; }
    qint32 xAxisUsage() const { return xAxisUsage_; }
    qint32 yAxisUsage() const { return yAxisUsage_; }
    qint32 zAxisUsage() const { return zAxisUsage_; }
    qint32 scrollUsage() const { return scrollUsage_; }
    std::vector<ActionPair> buttonActions() const;

protected:
    void updateDriverProperties(DriverMaps &maps) const override;

private:
    static const Setting settings[];
    QVariant curveProperty() const { return curve_; }
    bool changeCurveTo(const QVariant &value);

    QVariant curve_; ///< as the document has it, also in a form that this program can't use
    bool useCustomAcceleration_ = false;
    qint32 xAxisUsage_ = 48;
    qint32 yAxisUsage_ = 49;
    qint32 zAxisUsage_ = 50;
    qint32 scrollUsage_ = 56;
};

/// The configuration of a gaming mouse with features of its own: "DPISetting", "PollingRate" (1 for 1000 Hz,
/// 2 for 500, 3 for 250), "LEDPulseEffect", "LEDIntensity", "SetLEDColor" and "LEDColor". "LEDTempColor" is a
/// colour on trial, which is shown and not stored. Colours are texts of `Color`.
class USBMousePage_BlizzardMouse : public USBMousePage
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    USBMousePage_BlizzardMouse();

    /// Of the colour that is shown, from 0 to 255.
    int redValue() const { return component(0); }
    int greenValue() const { return component(1); }
    int blueValue() const { return component(2); }

protected:
    void updateDriverProperties(DriverMaps &maps) const override;

private:
    static const Setting settings[];
    QVariant colorProperty() const { return color_; }
    bool changeColorTo(const QVariant &value);
    int component(size_t index) const;

    quint32 dpiSetting_ = 0;
    quint32 pollingRate_ = 0;
    quint32 ledPulseEffect_ = 0;
    quint32 ledIntensity_ = 0;
    bool useCustomLEDColor_ = false;
    QVariant color_;
    QString shownColor_;
};

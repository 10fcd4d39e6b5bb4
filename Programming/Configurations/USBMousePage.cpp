#include "Programming/Configurations/USBMousePage.h"

#include "Basics/Color.h"
#include "Output/Driver/DriverMaps.h"
#include "Peribus/MouseAcceleration.h"

using namespace Platform;

const NotificationName MousePageChanged{"MousePageChanged"};

namespace
{

constexpr Limit lowestUsage{-0x38, "usage >= -56"};
constexpr Limit highestUsage{0x38, "usage <= 56"};

Setting axisSetting(const char *key, Field field)
{
    return {.key = key, .field = field, .minimum = lowestUsage, .maximum = highestUsage};
}

MouseAccelerationCurve systemsCurve()
{
    return MouseAccelerationCurve::withStandardScaleIndex(hidMouseAccelerationIndex());
}

/// Red, green or blue, from 0 to 255.
int componentOf(const QString &text, size_t index)
{
    const auto color = Color::vxw_colorWithString(text);
    const Color::RGBA parts = color ? color->rgba().value_or(Color::RGBA()) : Color::RGBA();
    return qRound(255 * std::array{parts.red, parts.green, parts.blue}[index]);
}

} // namespace

const Setting USBMousePage::settings[] = {
    {.key = "Acceleration Curve", .field = {&USBMousePage::curveProperty, &USBMousePage::changeCurveTo}},
    {.key = "Custom", .field = &USBMousePage::useCustomAcceleration_},
    axisSetting("XAxisUsage", &USBMousePage::xAxisUsage_),
    axisSetting("YAxisUsage", &USBMousePage::yAxisUsage_),
    axisSetting("ZAxisUsage", &USBMousePage::zAxisUsage_),
    axisSetting("ScrollUsage", &USBMousePage::scrollUsage_),
};

const ElementClass USBMousePage::classObject{"USBMousePage",
                                             ControllerPage::classObject,
                                             makeElement<USBMousePage>,
                                             {.type = "USBMousePage",
                                              .name = "Driver Configuration",
                                              .icon = "GroupPage/Configuration",
                                              .settings = settings,
                                              .changed = &MousePageChanged}};

USBMousePage::USBMousePage() : curve_(systemsCurve().dictRepresentation()) {}

MouseAccelerationCurve USBMousePage::accelerationCurve() const
{
    return MouseAccelerationCurve::withDictionary(curve_).value_or(systemsCurve());
}

void USBMousePage::doChangeAccelerationCurveTo(const MouseAccelerationCurve &curve)
{
    doChange("Acceleration Curve", curve.dictRepresentation());
}

bool USBMousePage::changeCurveTo(const QVariant &value)
{
    return !areEqual(std::exchange(curve_, value), value);
}

std::vector<ActionPair> USBMousePage::buttonActions() const
{
    std::vector<ActionPair> pairs = controlActions();
    std::erase_if(pairs, [](const ActionPair &pair) { return pair.originalUsagePage != buttonPage; });
    return pairs;
}

void USBMousePage::updateDriverProperties(DriverMaps &maps) const
{
    ControllerPage::updateDriverProperties(maps);
    if (useCustomAcceleration_)
        maps.acceleration = accelerationCurve().points();
    if (const DriverMaps::Axes axes{xAxisUsage_, yAxisUsage_, zAxisUsage_, scrollUsage_};
        axes != DriverMaps::normalAxes)
        maps.axes = axes;
}

// The gaming mouse

const Setting USBMousePage_BlizzardMouse::settings[] = {
    {.key = "DPISetting", .field = &USBMousePage_BlizzardMouse::dpiSetting_, .maximum = Limit{255}},
    {.key = "PollingRate", .field = &USBMousePage_BlizzardMouse::pollingRate_, .maximum = Limit{255}},
    {.key = "LEDPulseEffect", .field = &USBMousePage_BlizzardMouse::ledPulseEffect_, .maximum = Limit{255}},
    {.key = "LEDIntensity", .field = &USBMousePage_BlizzardMouse::ledIntensity_, .maximum = Limit{255}},
    {.key = "SetLEDColor", .field = &USBMousePage_BlizzardMouse::useCustomLEDColor_},
    {.key = "LEDColor",
     .field = {&USBMousePage_BlizzardMouse::colorProperty, &USBMousePage_BlizzardMouse::changeColorTo}},
    {.property = "LEDTempColor", .field = &USBMousePage_BlizzardMouse::shownColor_},
};

const ElementClass USBMousePage_BlizzardMouse::classObject{"USBMousePage_BlizzardMouse",
                                                           USBMousePage::classObject,
                                                           makeElement<USBMousePage_BlizzardMouse>,
                                                           {.type = "USBMousePage_BlizzardMouse",
                                                            .name = "Driver Configuration",
                                                            .icon = "GroupPage/Configuration",
                                                            .settings = settings}};

USBMousePage_BlizzardMouse::USBMousePage_BlizzardMouse()
{
    changeColorTo(Color(Color::CalibratedRGB, {1, 1, 1, 1}).vxw_stringValue());
}

void USBMousePage_BlizzardMouse::updateDriverProperties(DriverMaps &maps) const
{
    USBMousePage::updateDriverProperties(maps);
    // By the cookies of the mouse's features. A 0 leaves the mouse as it is.
    for (const auto &[cookie, step] :
         {std::pair(30, dpiSetting_), {31, pollingRate_}, {48, ledPulseEffect_}, {49, ledIntensity_}})
        if (step)
            maps.features.insert(cookie, qint32(step));
    if (const QString color = color_.toString(); useCustomLEDColor_)
        for (const quint32 led : {35, 40, 45})
            maps.features.insert(led, componentOf(color, 0) << 16 | componentOf(color, 1) << 8 |
                                          componentOf(color, 2));
}

bool USBMousePage_BlizzardMouse::changeColorTo(const QVariant &value)
{
    shownColor_ = value.toString();
    return !areEqual(std::exchange(color_, value), value);
}

int USBMousePage_BlizzardMouse::component(size_t index) const { return componentOf(shownColor_, index); }

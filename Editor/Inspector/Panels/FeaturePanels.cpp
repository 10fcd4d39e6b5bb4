#include "Devices/UsedDevices.h"
#include "Editor/Inspector/Panels/HIDSourceDropView.h"
#include "Editor/Inspector/Panels/Panels.h"
#include "Programming/Sources/FeatureElements.h"

#include <QColor>
#include <QGuiApplication>

namespace Inspector
{

namespace
{

struct Model {
    quint32 vendorID;
    quint32 productID = 0; ///< 0 for any
};

/// For a feature that only certain devices have. The block keeps it, and goes to another of those devices.
class FeatureDropView : public HIDSourceDropView
{
public:
    FeatureDropView(PropertiesController &controller, const Control &control, Model model)
        : HIDSourceDropView(controller, control, IndexLine), model_(model)
    {
    }

private:
    Records taken(const Records &dragged, Band) const override
    {
        const bool fits = dragged.device->vendorID() == model_.vendorID &&
                          (!model_.productID || dragged.device->productID() == model_.productID);
        return {fits ? dragged.device : nullptr};
    }

    const Model model_;
};

Controls withIdentity(const Controls &settings, std::optional<Model> model = {})
{
    return Controls{identityTab(),
                    {{}, nullptr, model ? custom<FeatureDropView>(*model) : custom<HIDSourceDropView>()},
                    {{}, nullptr, Tab{"Values"}}} +
           settings;
}

Controls featureRange()
{
    const auto limit = [](const char *property) {
        return Remark{[=](const Values &values) {
            return values.contains(property) ? textFromNumber(values[property].toDouble(), Number::Integer)
                                             : ControlView::differingText();
        }};
    };
    return {{"Minimum", nullptr, limit("FeatureElementProperty_MinValue"),
             "The minimum useful value for this feature"},
            {"Maximum", nullptr, limit("FeatureElementProperty_MaxValue"),
             "The maximum useful value for this feature"}};
}

/// What a block does as it turns ON, or as it turns OFF.
struct Side {
    bool isOn;
    KnownText heading, action;
    const char *value, *usesValue;
};
constexpr Side on{true, "When Turned ON", "ON Action", "OnValue", "UseOnValue"};
constexpr Side off{false, "When Turned OFF", "OFF Action", "OffValue", "UseOffValue"};

/// A pop-up of the values from 1 on, or of leaving the feature alone, which keeps the stored value.
Control steps(const Side &side, const std::vector<KnownText> &titles, KnownText toolTip)
{
    constexpr qint64 noChange = qint64(1) << 32; // no block can hold it
    std::vector<Choice> choices{{noChange, "No Change"}, {}};
    for (int value = 0; const KnownText title : titles)
        choices.push_back({++value, title});
    return {
        .label = side.action,
        .property = nullptr,
        .kind = PopUp{[=](const Values &) { return choices; }},
        .toolTip = toolTip,
        .read = [=](const Values &own) { return own[side.usesValue].toBool() ? own[side.value] : noChange; },
        .write =
            [=](const QVariant &value, const Values &) {
                return value == noChange ? Values{{side.usesValue, false}}
                                         : Values{{side.usesValue, true}, {side.value, value}};
            }};
}

Panel mousePanel(const char *name, const char *className, const std::vector<KnownText> &titles,
                 KnownText onTip, KnownText offTip)
{
    return {name,
            {className},
            withIdentity({steps(on, titles, onTip), steps(off, titles, offTip)}, Model{0x1038, 0x0777})};
}

Control color(KnownText label, const QString &prefix, KnownText toolTip)
{
    const QString red = prefix + "RedValue", green = prefix + "GreenValue", blue = prefix + "BlueValue";
    return {.label = label,
            .property = nullptr,
            .kind = ColorWell{},
            .toolTip = toolTip,
            .whereDiffering = Shown::Last,
            .read =
                [=](const Values &own) {
                    return QColor(own[red].toInt(), own[green].toInt(), own[blue].toInt());
                },
            .write =
                [=](const QVariant &value, const Values &) {
                    const auto chosen = value.value<QColor>();
                    return Values{{red, chosen.red()}, {green, chosen.green()}, {blue, chosen.blue()}};
                }};
}

void updateLEDs(PropertiesController &form)
{
    for (const auto &block : form.elements())
        static_cast<RGBFeatureElement &>(*block).performAction();
}

Control fraction(KnownText label, const char *property, KnownText toolTip, const Condition &enabledWhen,
                 const std::function<void(PropertiesController &)> &whenMoved = {})
{
    return {.label = label,
            .property = property,
            .kind = Slider{.leftEnd = {},
                           .rightEnd = {},
                           .length = 100,
                           .positionOf = [](double value) { return 100 * value; },
                           .valueAt = [](double position) { return position / 100; },
                           .showsPercentage = true,
                           .whenMoved = whenMoved},
            .toolTip = toolTip,
            .enabledWhen = enabledWhen,
            .whereDiffering = Shown::First};
}

Controls intensities(const Side &side, const char *isUsed, const char *blue, const char *red,
                     KnownText toolTip)
{
    const auto setNow = [=](PropertiesController &form) {
        static_cast<BooleanFeatureElement &>(*form.elements().front()).updateHardware(side.isOn);
    };
    const auto showOnDevice = [=](PropertiesController &form) {
        if (QGuiApplication::keyboardModifiers() & Qt::ControlModifier)
            setNow(form);
    };
    return {{{}, isUsed, CheckBox{side.heading}, toolTip},
            {.label = {},
             .property = nullptr,
             .kind = Button{"Set Now", setNow},
             .toolTip = "Set the button backlights using the current settings",
             .enabledWhen = isOn(isUsed),
             .joinsRow = true},
            fraction("Blue", blue, "Intensity of blue backlights", isOn(isUsed), showOnDevice),
            fraction("Red", red, "Intensity of red backlights", isOn(isUsed), showOnDevice)};
}

Controls modeAndBrightness(const Side &side, const char *brightness, KnownText modeTip,
                           KnownText brightnessTip)
{
    constexpr int steady = 3;
    return {steps(side, {"Blink", "Pulse", "Steady"}, modeTip),
            fraction("Brightness", brightness, brightnessTip,
                     allOf({equals(side.usesValue, true), equals(side.value, steady)}))};
}

} // namespace

std::vector<Panel> featurePanels()
{
    const PopUp ledAction{{{stored(LEDElement::DoNothing), "Do Nothing"},
                           {stored(LEDElement::TurnOff), "Turn LED OFF"},
                           {stored(LEDElement::TurnOn), "Turn LED ON"}}};
    return {
        {"LEDPropertiesController",
         {"LEDElement"},
         {{"ON Action", "OnAction", ledAction,
           "This action will be performed when the building block's input turns ON"},
          {"OFF Action", "OffAction", ledAction,
           "This action will be performed when the building block's input turns OFF"}}},
        {.name = "FeaturePropertiesController",
         .classes = {"FeatureElement"},
         .controls = withIdentity(featureRange()),
         .sample = "NumberFeatureElement"},
        {"BooleanFeaturePropertiesController",
         {"BooleanFeatureElement"},
         withIdentity(Controls{{"ON Value", "OnValue", NumberField{Number::Integer},
                                "Feature value used when the building block's input is ON"},
                               {"OFF Value", "OffValue", NumberField{Number::Integer},
                                "Feature value used when the building block's input is OFF"}} +
                      featureRange())},
        {"RGBFeaturePropertiesController",
         {"RGBFeatureElement"},
         withIdentity({color("ON Color", "", "Color used when the building block's input is ON"),
                       color("OFF Color", "Off", "Color used when the building block's input is OFF"),
                       {{}, nullptr, Button{"Update Now", updateLEDs}, "Update the LED color now"}})},
        {"BooleanFeature_Xkeys_BacklightsPropertiesController",
         {"BooleanFeatureElement_Xkeys_Backlights"},
         withIdentity(intensities(on, "UseOnIntensity", "OnBlueIntensity", "OnRedIntensity",
                                  "Set button backlight intensity when the building block turns ON") +
                          intensities(off, "UseOffIntensity", "OffBlueIntensity", "OffRedIntensity",
                                      "Set button backlight intensity when the building block turns OFF"),
                      Model{vendorOfPads})},
        {"BooleanFeature_Orbweaver_BacklightsPropertiesController",
         {"BooleanFeatureElement_Orbweaver_Backlights"},
         withIdentity(
             modeAndBrightness(on, "OnBrightness",
                               "Backlight set to this mode when the building block is turned ON",
                               "Backlight set to this brightness when the building block is turned ON") +
                 modeAndBrightness(off, "OffBrightness",
                                   "Backlight set to this mode when the building block is turned OFF",
                                   "Backlight set to this brightness when the building block is turned OFF"),
             Model{0x1532, 0x0113})},
        mousePanel("BooleanFeature_BlizzardMouse_DPISettingPropertiesController",
                   "BooleanFeatureElement_BlizzardMouse_DPISetting",
                   {"3200 DPI", "2400 DPI", "2000 DPI", "1600 DPI", "1200 DPI", "800 DPI"},
                   "Mouse resolution used when the building block's input is ON",
                   "Mouse resolution used when the building block's input is OFF"),
        mousePanel("BooleanFeature_BlizzardMouse_LEDIntensityPropertiesController",
                   "BooleanFeatureElement_BlizzardMouse_LEDIntensity",
                   {"LEDs Off", "Low Brightness", "Medium Brightness", "High Brightness"},
                   "LED Brightness used when the building block's input is ON",
                   "LED Brightness used when the building block's input is OFF"),
        mousePanel("BooleanFeature_BlizzardMouse_PollingRatePropertiesController",
                   "BooleanFeatureElement_BlizzardMouse_PollingRate", {"1000 Hz", "500 Hz", "250 Hz"},
                   "Polling Rate used when the building block's input is ON",
                   "Polling Rate used when the building block's input is OFF"),
        mousePanel("BooleanFeature_BlizzardMouse_PulseEffectPropertiesController",
                   "BooleanFeatureElement_BlizzardMouse_PulseEffect",
                   {"No Pulse", "Slow Pulse", "Medium Pulse", "Fast Pulse"},
                   "LED Pulse Effect used when the building block's input is ON",
                   "LED Pulse Effect used when the building block's input is OFF"),
    };
}

} // namespace Inspector

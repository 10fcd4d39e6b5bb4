#include "Basics/Color.h"
#include "Basics/CorvaneUndoManager.h"
#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Forms/PropertiesController.h"
#include "Editor/Workspace/Panes/ControlTable.h"
#include "Editor/Workspace/Panes/MouseAxes.h"
#include "Editor/Workspace/Panes/Panes.h"
#include "Kit/Drawing.h"
#include "Kit/Layout.h"
#include "Output/Driver/DriverMaps.h"
#include "Programming/Configurations/USBMousePage.h"

#include <QScrollArea>

using namespace Forms;
using namespace Platform;

namespace
{

using Page = std::shared_ptr<ControllerPage>;

/// Which of a device's controls a table has.
enum class Listed { All, MouseButtons, OthersOfMouse };

bool belongsTo(Listed listed, quint32 usagePage)
{
    return listed == Listed::All ||
           (usagePage == USBMousePage::buttonPage) == (listed == Listed::MouseButtons);
}

/// Rows and actions go by usage: names may be alike.
qint64 keyOf(quint32 usagePage, quint32 usage) { return DriverMaps::usageKey(usagePage, usage); }
qint64 keyOf(const ElementType &control) { return keyOf(control.usagePage(), control.usage()); }

ControlTable::ElementTypes controlsOf(const ControllerPage &page, Listed listed)
{
    const auto type =
        page.deviceAttributes()
            ? KnownDevicesController::sharedController().deviceTypeForDevice(*page.deviceAttributes())
            : nullptr;
    ControlTable::ElementTypes controls;
    std::set<qint64> keys;
    if (listed == Listed::OthersOfMouse)
        keys.insert(keyOf(0x0C, 0x238)); // a wheel that tilts
    for (const auto &control : type ? type->standardElementTypes() : ControlTable::ElementTypes()) {
        const bool isButton = listed == Listed::MouseButtons ? control->typeMatchesMask(HIDElement::Inputs) &&
                                                                   !control->className().isEmpty()
                                                             : control->className() == "ButtonElement";
        if (isButton && belongsTo(listed, control->usagePage()) && !control->hidden && !control->spurious &&
            !control->doubtful && keys.insert(keyOf(*control)).second)
            controls.push_back(control);
    }
    return controls;
}

std::vector<ActionPair> remapsOf(const ControllerPage &page, Listed listed)
{
    std::vector<ActionPair> remaps = page.controlActions();
    std::erase_if(remaps,
                  [=](const ActionPair &remap) { return !belongsTo(listed, remap.originalUsagePage); });
    return remaps;
}

/// The device's controls, each with what it acts like. Of a device that is not known there are only the
/// remaps that the page has, and these can't be edited.
class ActionsView : public ControlView
{
public:
    ActionsView(PropertiesController &controller, const Control &control, Listed listed)
        : ControlView(controller, control),
          page_(as<ControllerPage>(controller.elements().front())),
          listed_(listed)
    {
        table_ =
            new ControlTable(listed == Listed::MouseButtons ? localized("Buttons") : localized("Controls"),
                             {{localized("Control")}, {localized("Action"), CellList::PopUp}},
                             [page = page_](const HIDActivitySource &source) {
                                 return &source == SourceController::sharedSourceController()
                                                       .activitySourceForAttributes(*page->deviceAttributes())
                                                       .get();
                             });
        table_->list().edited = [this](const QVariant &key, int, const QVariant &action) {
            const QVariantList selected = table_->list().selectedKeys();
            remap(selected.contains(key) ? selected : QVariantList{key}, action.toLongLong());
        };
        addMain(table_);
    }

    void display(const QVariant &) override
    {
        const ControlTable::ElementTypes controls = controlsOf(*page_, listed_);
        std::vector<CellList::Choice> choices{
            {defaultAction, localized("Default")}, {}, {noAction(), localized("None")}, {}};
        for (const auto &control : controls)
            choices.push_back({keyOf(*control), control->name()});

        std::map<qint64, CellList::Cell> actions;
        std::vector<CellList::Row> rows;
        for (const ActionPair &remap : remapsOf(*page_, listed_)) {
            const qint64 key = keyOf(remap.originalUsagePage, remap.originalUsage);
            const CellList::Cell &action = actions[key] = cellOf(remap);
            if (controls.empty())
                rows.push_back({key,
                                {{.value = remap.originalUsageName, .isEnabled = false},
                                 {.text = action.text, .isEnabled = false}}});
        }
        for (const auto &control : controls) {
            const auto found = actions.find(keyOf(*control));
            CellList::Cell action =
                found != actions.end()
                    ? found->second
                    : CellList::Cell{
                          .value = defaultAction,
                          .toolTip = localized("\"%@\" will perform its default action", control->name())};
            action.choices = choices;
            rows.push_back(
                {keyOf(*control), {{.value = control->name(), .toolTip = action.toolTip}, action}});
        }
        table_->setRows(std::move(rows), controls);
    }

private:
    static constexpr qint64 defaultAction = -1;
    qint64 noAction() const
    {
        return keyOf(listed_ == Listed::MouseButtons ? USBMousePage::buttonPage : 0, 0);
    }

    CellList::Cell cellOf(const ActionPair &remap) const
    {
        if (remap.actionUsage == 0)
            return {.value = noAction(),
                    .text = localized("None"),
                    .toolTip = localized("\"%@\" will perform no action", remap.originalUsageName)};
        return {.value = keyOf(remap.actionUsagePage, remap.actionUsage),
                .text = remap.actionUsageName,
                .toolTip =
                    localized("\"%@\" will act like \"%@\"", remap.originalUsageName, remap.actionUsageName)};
    }

    void remap(const QVariantList &keys, qint64 action)
    {
        if (listed_ != Listed::MouseButtons)
            table_->stopFollowing();
        QVariantMap changes;
        for (const QVariant &each : keys) {
            const qint64 key = each.toLongLong(), target = action == defaultAction ? key : action;
            QVariant &ofPage = changes[QString::number(key >> 16)];
            QVariantMap entries = std::exchange(ofPage, {}).toMap();
            entries[QString::number(key & 0xFFFF)] =
                QVariantMap{{"ActionUsagePage", target >> 16}, {"ActionUsage", target & 0xFFFF}};
            ofPage = entries;
        }
        controller_.edit([&](CorvaneElement &) { page_->doModifyActionsWithChanges(changes); });
    }

    const Page page_;
    const Listed listed_;
    ControlTable *table_;
};

class ControllerWSController : public CollectionWSController
{
public:
    ControllerWSController(const Topic &topic, Controls controls)
        : CollectionWSController(topic), page_(as<ControllerPage>(topic))
    {
        static QVariantMap lastTab;
        form_ = new PropertiesController(std::move(controls),
                                         std::make_shared<SelectedObjects>(Selection::Elements{page_}),
                                         {.width = 560, .memory = &lastTab, .name = "Configuration"});
        setContent(Layout::scrolling(Layout::widgetOf(Layout::column({form_}), Layout::edge)));
        setFocusProxy(nullptr); // it is in another place on each tab
        // The device's controls have come, or have other names.
        observations_.observe(SourceControllerSourceListDidChangeNotification,
                              [this](const Notification &) { refresh_.request(); });
    }

    QString title() const override
    {
        const auto &device = page_->deviceAttributes();
        const QString which = device && isCorvaneVirtualDevice(*device)
                                  ? localized("Serial Number: %@", device->serialNumber())
                              : page_->matchIndex() ? localized("Device #%ld", page_->matchIndex())
                                                    : localized("Any Device");
        return formatted("%@  [%@]", page_->title(), which);
    }

    void refreshViews() override { form_->updateViews(); }

private:
    const Page page_;
    PropertiesController *form_;
    OnceAfterTurn refresh_{[this] { refreshViews(); }};
    Observations observations_;
};

Control actions(Listed listed) { return {{}, "Action", custom<ActionsView>(listed)}; }

Controls mouseControls(const Page &page)
{
    const auto hasOthers = [page](const Values &) {
        return !controlsOf(*page, Listed::OthersOfMouse).empty() ||
               !remapsOf(*page, Listed::OthersOfMouse).empty();
    };
    return Controls{{{}, nullptr, Tab{"Buttons"}},
                    actions(Listed::MouseButtons),
                    {{}, nullptr, Tab{"Mouse Axes"}}} +
           mouseAxesControls() +
           Controls{{.label = {}, .property = nullptr, .kind = Tab{"Controls"}, .shownWhen = hasOthers},
                    actions(Listed::OthersOfMouse)};
}

// The gaming mouse

/// A 0 leaves the mouse as it is.
PopUp steps(std::initializer_list<KnownText> titles)
{
    std::vector<Choice> choices{{0, "No Change"}, {}};
    for (int value = 0; const KnownText title : titles)
        choices.push_back({++value, title});
    return {[choices](const Values &) { return choices; }};
}

Controls featureControls()
{
    // Nothing asks a mouse for its versions.
    const Remark unknown{[](const Values &) { return QString("---"); }};
    const auto shownColor = [](const Values &own) -> QVariant {
        const auto color = Color::vxw_colorWithString(own["LEDTempColor"].toString());
        return color ? Drawing::colorOf(*color) : QColor(Qt::black);
    };
    const auto tryColor = [](const QVariant &value, const Values &) {
        const auto color = value.value<QColor>();
        return Values{
            {"LEDTempColor", Color(Color::CalibratedRGB, {color.redF(), color.greenF(), color.blueF(), 1})
                                 .vxw_stringValue()}};
    };
    const auto setColor = [](PropertiesController &form) {
        form.write([](const Values &own) { return Values{{"LEDColor", own["LEDTempColor"]}}; });
    };
    const auto isOnTrial = [](const Values &values) {
        return values["SetLEDColor"].toBool() && values["LEDTempColor"] != values["LEDColor"];
    };
    return {
        {{}, nullptr, Tab{"Features"}},
        {"Hardware Version", nullptr, unknown, "Hardware version reported by the mouse"},
        {"Firmware Version", nullptr, unknown, "Firmware version reported by the mouse"},
        {"Resolution", "DPISetting",
         steps({"3200 DPI", "2400 DPI", "2000 DPI", "1600 DPI", "1200 DPI", "800 DPI"}),
         "The resolution of the mouse's optical sensor"},
        {"Polling Rate", "PollingRate", steps({"1000 Hz", "500 Hz", "250 Hz"}),
         "The rate at which the mouse sends updates to the computer"},
        {"LED Pulse", "LEDPulseEffect", steps({"Off", "Slow", "Medium", "Fast"}), "LED pulse rate"},
        {"LED Brightness", "LEDIntensity", steps({"Off", "Low", "Medium", "High"}), "LED brightness"},
        {{},
         "SetLEDColor",
         CheckBox{"Custom LED Color"},
         "Use this driver configuration to set the mouse's LED color"},
        {.label = "LED Color",
         .property = nullptr,
         .kind = ColorWell{},
         .toolTip = "LED color",
         .read = shownColor,
         .write = tryColor},
        {.label = {},
         .property = nullptr,
         .kind = Button{"Set Color", setColor},
         .toolTip = "Set the LED color now",
         .enabledWhen = isOnTrial,
         .joinsRow = true},
    };
}

} // namespace

CollectionWSController *Panes::configuration(const Topic &topic)
{
    return new ControllerWSController(topic, {actions(Listed::All)});
}

CollectionWSController *Panes::mouseConfiguration(const Topic &topic)
{
    return new ControllerWSController(topic, mouseControls(as<ControllerPage>(topic)));
}

CollectionWSController *Panes::gamingMouseConfiguration(const Topic &topic)
{
    return new ControllerWSController(topic, mouseControls(as<ControllerPage>(topic)) + featureControls());
}

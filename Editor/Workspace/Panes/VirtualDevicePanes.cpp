#include "Basics/CorvaneUndoManager.h"
#include "Editor/Forms/PropertiesController.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/ProgrammingItems.h"
#include "Editor/Workspace/Panes/Panes.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"
#include "Programming/VirtualDevices/VirtualDevice.h"

#include <QLineEdit>
#include <QScrollArea>

using namespace Forms;
using namespace Platform;

namespace
{

/// Edits wait in a draft, since each change takes the device from the programs that use it and gives them a
/// new one.
class VirtualDeviceWSController : public CollectionWSController
{
public:
    /// What of the draft's changes the device is to get.
    using Admit = Values (*)(const Draft &draft);

    VirtualDeviceWSController(const Topic &topic, const char *picture, const Controls &own, Admit admit = {})
        : CollectionWSController(topic), device_(as<VirtualDevice>(topic)), picture_(picture), admit_(admit)
    {
        constexpr int width = 400;
        form_ = new PropertiesController(commonControls() + own, draft_, {.width = width});
        form_->updated = [this] { showWhetherPending(); };
        pending_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        using namespace Layout;
        QWidget *settings = widgetOf(column({form_, row({growing(pending_), update_}), stretch}, section));
        settings->setMaximumWidth(width);
        setContent(scrolling(
            widgetOf(row({aligned(icon_, Qt::AlignTop), growing(settings, 100), stretch}, section), edge)));
        setFocusProxy(form_->viewAt(0));

        observations_.observeAll(device_.get(), [this](const Notification &) { refreshViews(); });
        observations_.observe(EditorDelegateAboutToSave, [this](const Notification &) { doUpdateDevice(); });
        Commands::finishFirst(
            this, {[this] { return admittedChanges().isEmpty() ? Typing::None : Typing::Waiting; },
                   [this] { doUpdateDevice(); }});
    }

    void refreshViews() override
    {
        icon_->setPixmap(Look::tintedIcon(picture_, Look::text(45), 64, devicePixelRatio()));
        draft_->setOriginal(valuesOfDevice());
        showWhetherPending();
    }

    void willBeReleased() override
    {
        // Edits of a device that was deleted would stand between the deletion and its undo.
        if (ProgrammingItems::isInProgramming(*device_))
            doUpdateDevice();
        observations_.clear();
    }

private:
    Controls commonControls() const
    {
        const auto presets = [](const Values &) {
            std::vector<Choice> choices;
            for (const auto &[id, name] : VirtualDevice::presets())
                choices.push_back({id, name});
            return choices;
        };
        return {
            {.label = "Name",
             .property = "Name",
             .kind = TextField::Line,
             .toolTip = "The name of the virtual device",
             .write =
                 [device = device_](const QVariant &text, const Values &) {
                     const QString name = text.toString().trimmed();
                     return Values{{"Name", name.isEmpty() ? device->name() : name}};
                 }},
            {"Serial Number", nullptr,
             Remark{[device = device_](const Values &) { return device->serialNumber(); }}},
            {.label = "Vendor/Product",
             .property = nullptr,
             .kind = PopUp{presets},
             .toolTip = "Simulated vendor information for the virtual device",
             .read =
                 [](const Values &own) {
                     return own["VendorID"].toInt() == own["ProductID"].toInt() ? own["VendorID"] : -1;
                 },
             .write =
                 [](const QVariant &id, const Values &) {
                     return Values{{"VendorID", id}, {"ProductID", id}};
                 }},
        };
    }

    Values valuesOfDevice() const
    {
        Values values;
        device_->addPropertiesToDictionary(values);
        return values;
    }

    Values admittedChanges() const { return admit_ ? admit_(*draft_) : draft_->changes(); }

    void showWhetherPending()
    {
        update_->setEnabled(!admittedChanges().isEmpty());
        pending_->setText(update_->isEnabled() ? localized("The device does not have these changes yet.")
                                               : "");
    }

    void doUpdateDevice()
    {
        form_->finishEditing();
        if (const Values changes = admittedChanges(); !changes.isEmpty()) {
            const StandsAlone step;
            device_->restoreProperties(changes);
            for (QLineEdit *field : findChildren<QLineEdit *>())
                field->setText(field->text()); // what was typed is part of that step now
        }
    }

    const std::shared_ptr<VirtualDevice> device_;
    const char *const picture_;
    const Admit admit_;
    const std::shared_ptr<Draft> draft_ = std::make_shared<Draft>(valuesOfDevice());
    PropertiesController *form_;
    QLabel *icon_ = new QLabel;
    QLabel *pending_ = Widgets::label();
    QPushButton *update_ = Widgets::button(
        localized("Update"), [this] { doUpdateDevice(); },
        localized("Update the virtual device with new settings"));
    Observations observations_;
};

PopUp numbers(const std::vector<int> &list)
{
    std::vector<Choice> choices;
    for (const int number : list)
        choices.push_back({.value = number, .argument = QString::number(number)});
    return {[choices](const Values &) { return choices; }};
}

Control buttonCount(int most, KnownText toolTip)
{
    std::vector<int> counts(size_t(most), 0);
    std::iota(counts.begin(), counts.end(), 1);
    return {"Buttons", "ButtonCount", numbers(counts), toolTip};
}

Control has(const char *property, KnownText title, KnownText toolTip)
{
    return {{}, property, CheckBox{title}, toolTip};
}

Control beside(Control control)
{
    control.joinsRow = true;
    return control;
}

/// One of the tablet's two axes.
struct Range {
    const char *minimum, *maximum;
    KnownText whenEmpty;

    QString problem(const Values &values) const
    {
        const int low = values[minimum].toInt(), high = values[maximum].toInt();
        if (!std::in_range<qint16>(low) || !std::in_range<qint16>(high))
            return localized("Coordinates must lie between -32768 and 32767.");
        return low < high ? QString() : localized(whenEmpty);
    }
    Control remark() const
    {
        return {{}, nullptr, Remark{[*this](const Values &values) { return problem(values); }, true}};
    }
};
constexpr Range horizontal{"XAxisMinimum", "XAxisMaximum", "Left must be less than Right."};
constexpr Range vertical{"YAxisMinimum", "YAxisMaximum", "Top must be less than Bottom."};

Values admitForTablet(const Draft &draft)
{
    Values changes = draft.changes();
    for (const Range &range : {horizontal, vertical}) {
        if (range.problem(draft.values()).isEmpty())
            continue;
        changes.remove(range.minimum);
        changes.remove(range.maximum);
    }
    // Older releases offered these.
    if (!changes.isEmpty())
        for (const char *feature : {"BarrelPressure", "TipPressure", "XTilt", "YTilt", "Twist"})
            changes[feature] = false;
    return changes;
}

} // namespace

CollectionWSController *Panes::virtualMouse(const Topic &topic)
{
    return new VirtualDeviceWSController(
        topic, "Workspace/VirtualMousePreview",
        {{{}, nullptr, Heading{"Controls"}},
         buttonCount(32, "The number of buttons on the virtual mouse"),
         has("ScrollWheel", "Scroll Wheel", "Check to include a vertical scroll wheel on the virtual mouse"),
         beside(has("ZAxis", "Z Axis",
                    "Check to include a Z axis (horizontal scroll wheel) on the virtual mouse"))});
}

CollectionWSController *Panes::virtualJoystick(const Topic &topic)
{
    return new VirtualDeviceWSController(
        topic, "Workspace/VirtualJoystickPreview",
        {{{}, nullptr, Heading{"Controls"}},
         buttonCount(64, "The number of buttons on the virtual joystick"),
         {"Axis Maximum", "MaximumAxisValue", numbers({255, 1023, 2047, 4095}),
          "The maximum value the joystick axes will produce"},
         has("HasHatswitch", "Hatswitch", "Check to include a hatswitch on the virtual joystick"),
         beside(has("HasSlider", "Slider", "Check to include a slider on the virtual joystick")),
         has("HasZAxis", "Z Axis", "Check to include a Z axis on the virtual joystick"),
         beside(has("HasRXAxis", "RX Axis", "Check to include an RX axis on the virtual joystick")),
         has("HasRYAxis", "RY Axis", "Check to include an RY axis on the virtual joystick"),
         beside(has("HasRZAxis", "RZ Axis", "Check to include an RZ axis on the virtual joystick"))});
}

CollectionWSController *Panes::virtualTablet(const Topic &topic)
{
    const NumberField coordinate{Number::Integer};
    return new VirtualDeviceWSController(
        topic, "Workspace/VirtualTabletPreview",
        {{{}, nullptr, Heading{"Controls"}},
         has("BarrelSwitch", "Barrel Switch", "Check to include a barrel switch on the virtual tablet"),
         beside(has("EraserSwitch", "Eraser", "Check to include an eraser button on the virtual tablet")),
         {{}, nullptr, Heading{"Coordinates"}},
         {"Left", horizontal.minimum, coordinate, "The left coordinate of the virtual tablet"},
         {"Right", horizontal.maximum, coordinate, "The right coordinate of the virtual tablet"},
         horizontal.remark(),
         {"Top", vertical.minimum, coordinate, "The top coordinate of the virtual tablet"},
         {"Bottom", vertical.maximum, coordinate, "The bottom coordinate of the virtual tablet"},
         vertical.remark()},
        admitForTablet);
}

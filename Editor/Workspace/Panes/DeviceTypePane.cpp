#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Shared/Commands.h"
#include "Editor/Shared/EditorNotifications.h"
#include "Editor/Shared/EditorResources.h"
#include "Editor/Workspace/Panes/ControlTable.h"
#include "Editor/Workspace/Panes/Panes.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"
#include "Programming/VirtualDevices/VirtualDevice.h"

#include <QComboBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QScrollArea>
#include <QStandardItemModel>
#include <QTreeWidget>

using namespace Platform;

namespace
{

KnownDevicesController &knownDevices() { return KnownDevicesController::sharedController(); }

bool isOutput(const ElementType &control) { return control.type() == HIDElementType::Output; }

/// A block that can stand for a control in the place of its own.
struct Behavior {
    const char *className;
    KnownText title, toolTip;
    bool isForLights = false;

    bool suits(const ElementType &control) const
    {
        return isForLights ? isOutput(control) && control.min() == 0 && control.max() == 1
                           : !isOutput(control);
    }
};
constexpr Behavior behaviors[] = {
    {"AxisElement", "Axis", "This control will be represented by an Axis building block"},
    {"ButtonElement", "Button", "This control will be represented by a Button building block"},
    {"HatswitchElement", "Hatswitch", "This control will be represented by a Hatswitch building block"},
    {"LEDElement", "LED", "This control will be represented by an LED building block", true}};
constexpr int firstBehaviorItem = 2; ///< behind the standard block and a line

/// Each of these answers whether it changed something.
template <class Value>
bool assign(Value &field, const Value &value)
{
    return std::exchange(field, value) != value;
}
bool rename(QString &userName, const QString &standardName, const QString &typed)
{
    return assign(userName, typed.trimmed() == standardName ? QString() : typed.trimmed());
}

CellList::Row rowOf(const ElementType &control)
{
    CellList::Cell name{.value = control.userName,
                        .toolTip = localized("This control will use a custom name")};
    if (control.userName.isEmpty())
        name.toolTip = localized("This control will use its standard name");

    CellList::Cell shown{.icon = Look::listIcon("ControllerInfo/VisibleOn"),
                         .toolTip = localized("This control will be shown in the palette")};
    if (control.hidden)
        shown = {.icon = Look::listIcon("ControllerInfo/VisibleOff"),
                 .toolTip = localized("This control will not be shown in the palette")};

    CellList::Cell block{.value = control.className(), .isEnabled = control.usagePage() != 8};
    for (const Behavior &behavior : behaviors) {
        if (control.className() == behavior.className) {
            block.value = localized(behavior.title);
            block.toolTip = localized(behavior.toolTip);
        }
    }

    CellList::Cell scrolls;
    if (!isOutput(control) && control.scroll)
        scrolls = {.icon = Look::listIcon("ControllerInfo/AutoScrollOn"),
                   .toolTip = localized("This control will cause the palette to automatically scroll")};
    else if (!isOutput(control))
        scrolls = {.icon = Look::listIcon("ControllerInfo/AutoScrollOff"),
                   .toolTip = localized("This control will not cause the palette to automatically scroll")};
    return {control.typeID, {{control.standardName()}, name, block, shown, scrolls}};
}

/// The name that the user gives a thing, over the one that it has by itself.
class NameField : public QLineEdit
{
public:
    NameField(const QString &name, KnownText toolTip, std::function<void(const QString &)> take)
        : take_(std::move(take))
    {
        setAccessibleName(name);
        setToolTip(localized(toolTip));
        connect(this, &QLineEdit::editingFinished, this, &NameField::finishEditing);
    }

    void display(const QString &userName, const QString &standardName)
    {
        setPlaceholderText(standardName);
        if (!isModified() && text() != userName)
            setText(userName);
    }

    void finishEditing()
    {
        if (!isModified())
            return;
        setModified(false);
        take_(text());
    }

private:
    const std::function<void(const QString &)> take_;
};

/// Edits go into the device type at once, and can't be undone: it is no part of the programming.
class ControllerInfoWSController : public CollectionWSController
{
public:
    explicit ControllerInfoWSController(const Topic &topic)
        : CollectionWSController(topic), type_(as<DeviceType>(topic))
    {
        makeDeviceViews();
        makeTable();
        makeElementViews();
        using namespace Layout;
        QLayout *names = form(
            {{localized("Name"), product_}, {localized("Manufacturer"), manufacturer_}, {{}, showsDevice_}});
        identity_ = widgetOf(
            form({{localized("Serial Number"), serialNumber_}, {localized("Vendor/Product"), preset_}}));
        selection_ =
            widgetOf(row({growing(form({{localized("Name"), name_}, {localized("Behavior"), behavior_}})),
                          column({showsControl_, scrolls_})},
                         section));
        setContent(
            scrolling(widgetOf(column({row({aligned(icon_, Qt::AlignTop), growing(names), identity_}, edge),
                                       growing(table_), selection_}),
                               edge)));
        setFocusProxy(product_);

        // A virtual device that comes again has its controls anew.
        for (const NotificationName &name :
             {DevicePreferencesChangedNotification, ElementPreferencesChangedNotification,
              SourceControllerDidAddSourceNotification})
            observations_.observe(name, [this](const Notification &) { refresh_.request(); });
        observations_.observe(EditorDelegateAboutToSave, [this](const Notification &) { finishEditing(); });
        const auto typing = [this] {
            const bool isTyping = std::ranges::any_of(findChildren<QLineEdit *>(), &QLineEdit::isModified);
            return isTyping ? Typing::Waiting : Typing::None;
        };
        Commands::finishFirst(this, {typing, [this] { finishEditing(); }});
    }

    QString title() const override
    {
        const auto master = knownDevices().masterDeviceTypeForDevice(*type_);
        return (master ? master : type_)->descriptiveLabel();
    }

    void refreshViews() override
    {
        updateDeviceViews();
        controls_ = type_->listedElementTypes();
        std::erase_if(controls_, [](const auto &each) { return each->type() == HIDElementType::Feature; });
        std::vector<CellList::Row> rows;
        for (const auto &control : controls_)
            rows.push_back(rowOf(*control));
        table_->setRows(std::move(rows), controls_);
        updateElementViews();
    }

    void willBeReleased() override
    {
        finishEditing();
        table_->stopFollowing();
    }

private:
    enum Column { StandardName, CustomName, Block, Shown, Scrolls };
    /// Answers whether it changed the control.
    using Change = std::function<bool(ElementType &)>;

    void makeDeviceViews()
    {
        product_ = new NameField(localized("Device Name"), "The current name of the controller",
                                 [this](const QString &text) {
                                     didEdit(rename(type_->userProduct, type_->standardProduct(), text));
                                 });
        manufacturer_ = new NameField(
            localized("Manufacturer"), "The current name of the manufacturer", [this](const QString &text) {
                didEdit(rename(type_->userManufacturer, type_->standardManufacturer(), text));
            });
        showsDevice_ = Widgets::button<QCheckBox>(
            localized("Show Device in Palette"),
            [this] { didEdit(assign(type_->hidden, !showsDevice_->isChecked())); },
            localized("Show/hide the controller in the palette"));
        for (QLabel *value : {serialNumber_, preset_}) {
            value->setTextFormat(Qt::PlainText);
            value->setMinimumHeight(product_->sizeHint().height());
        }
    }

    void makeTable()
    {
        table_ = new ControlTable(
            localized("Controls"),
            {{localized("Standard Name"), CellList::Label, localized("The standard name of this control")},
             {localized("Custom Name"), CellList::Text},
             {localized("Behavior")},
             {},
             {}},
            [this](const HIDActivitySource &source) {
                return knownDevices().deviceTypeForDevice(*source.device()) == type_;
            });
        QTreeWidget &view = table_->list().view();
        view.header()->setMinimumSectionSize(24);
        for (const auto &[column, icon, name] :
             {std::tuple(Shown, "ControllerInfo/VisibleOn", localized("Show Control in Palette")),
              {Scrolls, "ControllerInfo/AutoScrollOn", localized("Scroll Palette to Control")}}) {
            view.headerItem()->setIcon(column, Look::listIcon(icon));
            view.headerItem()->setToolTip(column, name);
            view.headerItem()->setData(column, Qt::AccessibleTextRole, name);
            view.header()->setSectionResizeMode(column, QHeaderView::Fixed);
            view.header()->resizeSection(column, 28);
        }
        table_->list().selectionChanged = [this] {
            updateElementViews();
            if (name_->hasFocus())
                name_->selectAll();
        };
        table_->list().edited = [this](const QVariant &key, int, const QVariant &text) {
            renameControls({key}, text.toString());
        };
    }

    void makeElementViews()
    {
        name_ = new NameField(localized("Control Name"), "The current name of the control",
                              [this](const QString &text) { renameControls(shownKeys_, text); });
        table_->nameField = name_;
        name_->installEventFilter(table_);
        connect(name_, &QLineEdit::returnPressed, this, [this] { table_->setFocus(); });
        const auto checkBox = [this](KnownText title, KnownText toolTip,
                                     bool (*change)(ElementType &, bool)) {
            auto *box = Widgets::button<QCheckBox>(localized(title), {}, localized(toolTip));
            connect(box, &QCheckBox::clicked, this, [=, this](bool isOn) {
                changeControls(shownKeys_, [=](ElementType &control) { return change(control, isOn); });
            });
            return box;
        };
        showsControl_ =
            checkBox("Show Control in Palette", "Show/hide the control in the palette",
                     [](ElementType &control, bool isOn) { return assign(control.hidden, !isOn); });
        scrolls_ = checkBox("Scroll Palette to Control",
                            "When this box is checked, the palette will automatically scroll to the "
                            "control being used",
                            [](ElementType &control, bool isOn) {
                                return !isOutput(control) && assign(control.scroll, isOn);
                            });

        behavior_->setFocusPolicy(Qt::TabFocus);
        behavior_->setToolTip(
            localized("The type of building block used to represent the currently selected control"));
        behavior_->addItem(localized("Standard"));
        behavior_->insertSeparator(1);
        for (const Behavior &behavior : behaviors)
            behavior_->addItem(localized(behavior.title));
        connect(behavior_, &QComboBox::activated, this, [this](int item) {
            changeControls(shownKeys_, [item](ElementType &control) {
                if (item < firstBehaviorItem)
                    return assign(control.userClass, QString());
                const Behavior &chosen = behaviors[item - firstBehaviorItem];
                return chosen.suits(control) && assign(control.userClass, QString(chosen.className));
            });
        });
    }

    // Showing

    void updateDeviceViews()
    {
        icon_->setPixmap(EditorResources::sharedResources().iconForDevice(type_.get(), devicePixelRatio()));
        product_->display(type_->userProduct, type_->standardProduct());
        manufacturer_->display(type_->userManufacturer, type_->standardManufacturer());
        showsDevice_->setChecked(!type_->hidden);
        const bool isVirtual = isCorvaneVirtualDevice(*type_);
        identity_->setEnabled(isVirtual);
        serialNumber_->setText(isVirtual ? type_->serialNumber() : localized("n/a"));
        preset_->setText(isVirtual ? VirtualDevice::vidPidStringForDevice(*type_) : localized("n/a"));
    }

    ControlTable::ElementTypes controlsWithKeys(const QVariantList &keys) const
    {
        ControlTable::ElementTypes found = controls_;
        std::erase_if(found, [&](const auto &control) { return !keys.contains(control->typeID); });
        return found;
    }

    void updateElementViews()
    {
        // What is being typed is meant for the control that the field showed.
        if (const QVariantList keys = table_->list().selectedKeys(); keys != shownKeys_) {
            name_->finishEditing();
            shownKeys_ = keys;
        }
        const auto selected = controlsWithKeys(shownKeys_);
        const auto count = [&](const auto &holds) {
            return std::ranges::count_if(selected, [&](const auto &control) { return holds(*control); });
        };
        const auto all = std::ssize(selected), inputs = count(std::not_fn(isOutput));
        selection_->setEnabled(all > 0);

        name_->setEnabled(all == 1);
        if (all == 1)
            name_->display(selected.front()->userName, selected.front()->standardName());
        else
            name_->display({}, all ? formatted("<%@>", localized("Multiple Selection")) : QString());

        const auto display = [](QCheckBox &box, qsizetype on, qsizetype of) {
            box.setCheckState(on == 0 ? Qt::Unchecked : on < of ? Qt::PartiallyChecked : Qt::Checked);
            box.setTristate(on > 0 && on < of);
            box.setEnabled(of > 0);
        };
        display(*showsControl_, count([](const ElementType &each) { return !each.hidden; }), all);
        display(*scrolls_, count([](const ElementType &each) { return !isOutput(each) && each.scroll; }),
                inputs);

        int chosen = -1;
        bool anySuits = false;
        for (int item = firstBehaviorItem; const Behavior &behavior : behaviors) {
            const bool suits = count([&](const ElementType &each) { return behavior.suits(each); }) > 0;
            static_cast<QStandardItemModel *>(behavior_->model())->item(item)->setEnabled(suits);
            anySuits |= suits;
            if (count([&](const ElementType &each) { return each.className() == behavior.className; }) == all)
                chosen = item;
            ++item;
        }
        const auto standard =
            count([](const ElementType &each) { return each.className() == each.standardClass; });
        behavior_->setCurrentIndex(standard == all ? 0 : chosen);
        behavior_->setEnabled(anySuits);
    }

    // Editing

    void renameControls(const QVariantList &keys, const QString &text)
    {
        changeControls(keys, [&](ElementType &control) {
            return rename(control.userName, control.standardName(), text);
        });
    }

    void changeControls(const QVariantList &keys, const Change &change)
    {
        const auto controls = controlsWithKeys(keys);
        bool changed = false;
        for (const auto &control : controls)
            changed |= change(*control);
        if (changed && controls.size() == 1)
            post(ElementPreferencesChangedNotification, controls.front().get());
        didEdit(changed);
    }

    void didEdit(bool changed)
    {
        if (changed) {
            post(DevicePreferencesChangedNotification, type_.get());
            knownDevices().invalidate();
        }
        refresh_.request();
    }

    void finishEditing()
    {
        table_->list().finishEditing();
        for (NameField *field : {product_, manufacturer_, name_})
            field->finishEditing();
    }

    const std::shared_ptr<DeviceType> type_;
    ControlTable::ElementTypes controls_;
    QVariantList shownKeys_; ///< of the controls that the views below the table show

    QLabel *icon_ = new QLabel, *serialNumber_ = new QLabel, *preset_ = new QLabel;
    QWidget *identity_, *selection_;
    NameField *product_, *manufacturer_, *name_;
    QCheckBox *showsDevice_, *showsControl_, *scrolls_;
    ControlTable *table_;
    QComboBox *behavior_ = new Widgets::WithoutWheel<QComboBox>;
    OnceAfterTurn refresh_{[this] { refreshViews(); }};
    Observations observations_;
};

} // namespace

CollectionWSController *Panes::deviceType(const Topic &topic)
{
    return new ControllerInfoWSController(topic);
}

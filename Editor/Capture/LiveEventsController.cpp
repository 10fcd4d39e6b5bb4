#include "Editor/Capture/LiveEventsController.h"

#include "Basics/Localizers.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/Types/ElementType.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"
#include "Kit/KeepsSelection.h"
#include "Kit/Layout.h"
#include "Kit/WindowAdditions.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/Values.h"

#include <QCheckBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QListWidget>
#include <QScrollBar>

using namespace Platform;

const NotificationName LiveEventsController_PreferencesDidChangeNotification{
    "LiveEventsController_PreferencesDidChangeNotification"};
const NotificationName LiveEventsController_SettingsSheetDidCloseNotification{
    "LiveEventsController_SettingsSheetDidCloseNotification"};

namespace
{

constexpr auto ignoreMouseKey = "LiveEventsController_IgnoreCommonMouseActivity";
constexpr auto ignoredSourcesKey = "LiveEventsController_IgnoredActivitySources";

} // namespace

// The filter

bool LiveEventsController::ignoreEvent(const HIDValueEvent &event, const HIDElement &element)
{
    if (const auto device = std::dynamic_pointer_cast<VXHIDDevice>(element.device())) {
        const auto type = KnownDevicesController::sharedController().elementTypeForEvent(event, *device);
        if ((type && (type->hidden || type->spurious)) ||
            ignoreSource(
                SourceController::sharedSourceController().activitySourceForHIDDevice(*device).get()))
            return true;
    }
    return ignoreCommonMouseActivity() && isCommonMouseElement(element);
}

bool LiveEventsController::ignoreCommonMouseActivity()
{
    return boolValue(UserDefaults::value(ignoreMouseKey)).value_or(true);
}

bool LiveEventsController::ignoreSource(const ActivitySource *source)
{
    if (!source)
        return false;
    const QVariantMap ignored = UserDefaults::value(ignoredSourcesKey).toMap();
    for (const auto &[pattern, isIgnored] : ignored.asKeyValueRange())
        if (boolValue(isIgnored).value_or(false) && source->matchesSourceDescriptor(pattern))
            return true;
    return source->hidden();
}

bool LiveEventsController::isCommonMouseElement(const HIDElement &element)
{
    const quint32 usage = element.usage();
    if (element.usagePage() == 0x0C)
        return usage == 0x238; // horizontal pan
    const auto device = element.device();
    if (!device || !(device->isMouse() || device->isPointer() || device->hasUsage(0x0D, 0x01)))
        return false;
    return element.isButton() ? usage == 1 || usage == 2
                              : element.isWheel() || (element.isAxis() && usage <= 0x32);
}

// The sheet

class LiveEventsController::OptionsSheet : public QDialog
{
public:
    OptionsSheet(LiveEventsController &controller, QWidget *window) : QDialog(window), controller_(controller)
    {
        setWindowTitle(localized("Live Events"));
        list_->setAccessibleName(localized("Watch These Devices"));
        list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
        // The program uses no mouse, so there is nothing to choose.
        auto *ignoreMouse = new QCheckBox(localized("Ignore Common Mouse Activity"));
        ignoreMouse->setChecked(true);
        ignoreMouse->setEnabled(false);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Close);

        using namespace Layout;
        fill(*this,
             column({new QLabel(localized("%@:", list_->accessibleName())), list_, ignoreMouse, buttons}),
             edge);

        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        connect(list_, &QListWidget::itemChanged, this, &OptionsSheet::boxClicked);
        observations_.observe(SourceControllerSourceListDidChangeNotification,
                              [this](const Notification &) { collectEventSources(); });
        observations_.observe(LiveEventsController_PreferencesDidChangeNotification,
                              [this](const Notification &) { updateRows(); });
        collectEventSources();
    }

private:
    /// A pad that is plugged in may have a long name.
    void resizeEvent(QResizeEvent *event) override
    {
        QDialog::resizeEvent(event);
        if (isVisible())
            keepOnScreens(*this);
    }

    void collectEventSources()
    {
        list_->clear();
        eventSources_ = SourceController::sharedSourceController().allSources();
        std::erase_if(eventSources_, [](const auto &source) {
            return source->hidden() || source->device()->vendorID() != vendorOfPads;
        });
        for (const auto &source : eventSources_)
            list_->addItem(source->userVisibleName());
        updateRows();
        // Names differ at their ends.
        list_->setMinimumWidth(list_->sizeHintForColumn(0) + list_->verticalScrollBar()->sizeHint().width() +
                               2 * list_->frameWidth());
    }

    void updateRows()
    {
        const QSignalBlocker notByTheUser(list_);
        for (int row = 0; const auto &source : eventSources_) {
            QListWidgetItem &item = *list_->item(row++);
            item.setFlags(item.flags().setFlag(Qt::ItemIsEnabled, controller_.allowActivitySource(*source)));
            item.setCheckState(ignoreSource(source.get()) ? Qt::Unchecked : Qt::Checked);
        }
    }

    /// The box of a selected row stands for all that are selected.
    void boxClicked(QListWidgetItem *clicked)
    {
        QVariantMap ignored = UserDefaults::value(ignoredSourcesKey).toMap();
        for (const QListWidgetItem *item : clicked->isSelected() ? list_->selectedItems() : QList{clicked}) {
            const ActivitySource &source = *eventSources_[size_t(list_->row(item))];
            if (clicked->checkState() == Qt::Checked)
                ignored.removeIf(
                    [&](QVariantMap::iterator entry) { return source.matchesSourceDescriptor(entry.key()); });
            else
                ignored[source.sourceDescriptor()] = true;
        }
        UserDefaults::setValue(ignoredSourcesKey, ignored);
        post(LiveEventsController_PreferencesDidChangeNotification, &controller_);
    }

    LiveEventsController &controller_;
    QListWidget *const list_ = new KeepsSelection<QListWidget>;
    SourceController::Sources eventSources_; ///< one for each row
    Observations observations_;
};

LiveEventsController::~LiveEventsController() { delete optionsSheet_; }

bool LiveEventsController::allowActivitySource(const ActivitySource &source) const
{
    const auto *hid = dynamic_cast<const HIDActivitySource *>(&source);
    const HIDDevice *device = hid ? hid->device().get() : nullptr;
    const bool hasKeys =
        device && (device->isKeyboard() || device->isConsumerControl() || device->isSystemControl());
    return allowsHID || (allowsKeyboard && hasKeys);
}

void LiveEventsController::displaySettingsSheetOnWindow(QWidget *window)
{
    delete optionsSheet_;
    optionsSheet_ = new OptionsSheet(*this, window);
    optionsSheet_->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(optionsSheet_, &QDialog::finished,
                     [this] { post(LiveEventsController_SettingsSheetDidCloseNotification, this); });
    optionsSheet_->open();
}

void LiveEventsController::doCloseActivityOptions()
{
    if (optionsSheet_ && optionsSheet_->isVisible())
        optionsSheet_->reject();
}

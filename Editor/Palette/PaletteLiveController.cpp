#include "Editor/Palette/PaletteLiveController.h"

#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Palette/PaletteList.h"
#include "Editor/Palette/PaletteRows.h"
#include "Kit/Layout.h"
#include "Kit/Look.h"
#include "Kit/Widgets.h"

#include <QScopedValueRollback>

using namespace Layout;
using namespace Platform;

/// Shows its control's value, also while the capture pauses.
class PaletteLiveController::Row : public PaletteItemView
{
public:
    Row(PaletteItem item, PaletteLiveController &controller)
        : PaletteItemView(std::move(item)), controller_(controller)
    {
    }

    using PaletteItemView::lightUp;
    Control control() const { return {item().source, item().elementType}; }
    void setListening(bool listens) { listens ? void(value()->startEvents()) : value()->stopEvents(); }

    /// Its device is there and watched, and still has the control as it was.
    bool isCurrent() const
    {
        const auto &[source, type] = control();
        const auto deviceType =
            KnownDevicesController::sharedController().deviceTypeForDevice(*source->device());
        if (!source->active() || LiveEventsController::ignoreSource(source.get()) || !deviceType ||
            deviceType->elementTypeForTypeID(type->typeID) != type)
            return false;
        const auto now = itemOfControl(source, type);
        return now && now->elementClass == item().elementClass;
    }

private:
    std::optional<bool> activitySourceValueShouldChange(ActivitySourceValue &, qint64, qint64) override
    {
        return {};
    }

    void activitySourceValueDidChange(ActivitySourceValue &, qint64, qint64) override
    {
        controller_.note(control());
    }

    void didLightUp() override {}

    void drawValueIcon(QPainter &painter, const QRect &place) override
    {
        constexpr int lit = OutputValueIcon::fadingBelow;
        InputOutputImages(scale()).draw(painter, QRectF(place).center(), light_.icon,
                                        qint32(value()->currentValue()),
                                        SingleConnection::fadeSteps * std::max(lit - hiliteStep(), 0) / lit);
    }

    PaletteLiveController &controller_;
};

PaletteLiveController::PaletteLiveController()
    : PaletteContentController(localized("Live Events")),
      captureButton_(Widgets::button(localized("Pause"), [this] { setCapturing(!listener_.isRunning()); }))
{
    auto *options = Widgets::button(localized("Options…"),
                                    [this] { liveEventsController_.displaySettingsSheetOnWindow(window()); });
    insertWidget(0, widgetOf(column({bar({growing(captureButton_), growing(options)}), growing(items_)}, 0)));
    setStretchFactor(0, 1);
    items_->setStatus(localized("Press a control of an X-keys device"));
    items_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    items_->setAutoScroll(false);

    connect(items_, &QListWidget::pressed, captureButton_, [this] { userSelectedItem_ = true; });
    connect(items_, &QListWidget::currentItemChanged, captureButton_,
            [this] { userSelectedItem_ |= !isArranging_; });
    for (const auto &name :
         {SourceControllerSourceListDidChangeNotification, SourceControllerDidRemoveSourceNotification,
          LiveEventsController_SettingsSheetDidCloseNotification, DevicePreferencesChangedNotification,
          ElementPreferencesChangedNotification, DeviceTypesControllerTypeListChangedNotification})
        observations_.observe(name, [this](const Notification &) { dropStaleRows(); });
}

/// The list outlives the members that its rows and signals use.
PaletteLiveController::~PaletteLiveController()
{
    observations_.clear();
    items_->disconnect(captureButton_);
    items_->clear();
}

void PaletteLiveController::setActive(bool isActive)
{
    if (std::exchange(isActive_, isActive) == isActive)
        return;
    userSelectedItem_ = false;
    setCapturing(isActive);
    dropStaleRows();
    for (int index = 0; index < items_->count(); ++index)
        rowAt(index).setListening(isActive);
}

void PaletteLiveController::setCapturing(bool isCapturing)
{
    isCapturing ? listener_.start() : listener_.stop();
    captureButton_->setText(isCapturing ? localized("Pause") : localized("Capture"));
    captureButton_->setAccessibleName(captureButton_->text());
    captureButton_->setIcon(Look::listIcon(isCapturing ? "LiveEvents/Pause" : "LiveEvents/Play"));
}

/// A control that has a row tells of itself. One that only comes to rest gets none.
void PaletteLiveController::handleEvent(const UsedControl &used)
{
    const Control control{SourceController::sharedSourceController().activitySourceForHIDDevice(*used.device),
                          used.type};
    if (control.source && used.type->valueFromEvent(used.event) != 0 && indexOf(control) < 0)
        note(control);
}

void PaletteLiveController::note(const Control &control)
{
    std::erase(used_, control);
    used_.push_back(control);
    frame_.request();
}

PaletteLiveController::Row &PaletteLiveController::rowAt(int index) const
{
    return static_cast<Row &>(*items_->item(index));
}

int PaletteLiveController::indexOf(const Control &control) const
{
    for (int index = 0; index < items_->count(); ++index)
        if (rowAt(index).control() == control)
            return index;
    return -1;
}

void PaletteLiveController::positionEventViews()
{
    const QScopedValueRollback arranging(isArranging_, true);
    for (const Control &control : std::exchange(used_, {})) {
        const bool rises = listener_.isRunning() && control.source->active() &&
                           !LiveEventsController::ignoreSource(control.source.get());
        const int index = indexOf(control);
        if (index >= 0) {
            rowAt(index).lightUp();
            if (rises && index > 0) // a row that is moved can still be dragged by who has just pressed it
                items_->model()->moveRow({}, index, {}, 0);
        } else if (auto item = rises ? itemOfControl(control.source, control.type) : std::nullopt;
                   item && item->showsActivity()) {
            items_->insertItem(0, new Row(std::move(*item), *this));
            rowAt(0).lightUp();
        }
    }
    const int room = (items_->height() + PaletteItemView::height - 1) / PaletteItemView::height;
    while (items_->count() > room) {
        userSelectedItem_ &= items_->currentRow() != items_->count() - 1;
        delete items_->takeItem(items_->count() - 1);
    }
    if (!userSelectedItem_)
        items_->setCurrentRow(0);
    items_->scrollToTop();
    items_->viewport()->update();
}

void PaletteLiveController::dropStaleRows()
{
    const QScopedValueRollback arranging(isArranging_, true);
    for (int index = items_->count() - 1; index >= 0; --index) {
        if (rowAt(index).isCurrent())
            continue;
        userSelectedItem_ &= items_->currentRow() != index;
        delete items_->takeItem(index);
    }
    // Names may have changed, and the numbers of equal devices.
    items_->refreshRows();
    positionEventViews();
    describeSelectedItem();
}

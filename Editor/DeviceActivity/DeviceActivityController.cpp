#include "Editor/DeviceActivity/DeviceActivityController.h"

#include "Basics/Localizers.h"
#include "Devices/Sources/SourceController.h"
#include "Kit/Layout.h"
#include "Kit/TextArea.h"
#include "Kit/Widgets.h"
#include "Kit/WindowAdditions.h"
#include "Peribus/Peribus.h"

#include <QComboBox>
#include <QFontDatabase>

using namespace Platform;

namespace
{

constexpr int firstDeviceItem = 2; ///< below "No Device" and a line
constexpr int mostLines = 10'000;
constexpr quint32 usageOfArrays = 0xFFFF'FFFF;

} // namespace

struct DeviceActivityController::Listener : HIDEventHandler {
    explicit Listener(DeviceActivityController &owner) : window(owner) {}
    void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override
    {
        if (element)
            window.handleEvent(event, *element);
    }
    DeviceActivityController &window;
};

DeviceActivityController::DeviceActivityController(QWidget *mainWindow)
    : QWidget(mainWindow, Qt::Tool),
      devicePopup_(new QComboBox),
      arrayButton_(Widgets::button<QCheckBox>(localized("Array Events"), {},
                                              localized("Also show the events of array elements"))),
      activityView_(new TextArea),
      listener_(std::make_shared<Listener>(*this))
{
    setWindowTitle(localized("Device Activity"));
    closeByKeys(*this, {QKeySequence::Close});
    Widgets::setName(*devicePopup_, localized("Device"));
    devicePopup_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    devicePopup_->addItem(localized("No Device"));
    devicePopup_->insertSeparator(1);
    connect(devicePopup_, &QComboBox::currentIndexChanged, this, [this] { doSelectDevice(); });

    activityView_->setAccessibleName(windowTitle());
    activityView_->setPlaceholderText(
        localized("Choose a device and use it. Each line shows the number of a control, its usage page and "
                  "usage, and its value."));
    activityView_->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    activityView_->setFrameShape(QFrame::NoFrame);
    activityView_->setReadOnly(true);
    activityView_->setUndoRedoEnabled(false);

    using namespace Layout;
    QPushButton *clear = Widgets::button(localized("Clear"), [this] { doClearOutput(); });
    fill(*this, column({bar({growing(devicePopup_), arrayButton_, clear}), growing(activityView_)}, 0));
    resize(480, 360);

    for (const NotificationName *name :
         {&SourceControllerSourceListDidChangeNotification, &SourceControllerDidAddSourceNotification})
        observations_.observe(*name, [this](const Notification &) { rebuild_.request(); });
    rebuildDeviceMenu();
}

void DeviceActivityController::closeEvent(QCloseEvent *) { devicePopup_->setCurrentIndex(0); }

void DeviceActivityController::rebuildDeviceMenu()
{
    const QSignalBlocker quiet(devicePopup_);
    devicePopup_->setCurrentIndex(0);
    while (devicePopup_->count() > firstDeviceItem)
        devicePopup_->removeItem(firstDeviceItem);
    availableCoordinators_.clear();
    for (const auto &source : SourceController::sharedSourceController().allSources()) {
        if (!source->coordinator())
            continue;
        const VXHIDDevice &device = *source->device();
        devicePopup_->addItem(formatted("%@ (%@)", device.product(),
                                        Peribus::nameOfUsagePage(device.usagePage(), device.usage())));
        availableCoordinators_.push_back(source->coordinator());
        if (source->coordinator() == currentCoordinator_.lock())
            devicePopup_->setCurrentIndex(devicePopup_->count() - 1);
    }
    doSelectDevice();
}

void DeviceActivityController::doSelectDevice()
{
    const int index = devicePopup_->currentIndex() - firstDeviceItem;
    const auto coordinator = index < 0 ? nullptr : availableCoordinators_[size_t(index)].lock();
    currentCoordinator_ = coordinator;
    registration_ = coordinator ? coordinator->addDeviceNotification(listener_) : nullptr;
}

void DeviceActivityController::doClearOutput()
{
    newLines_.clear();
    activityView_->clear();
}

void DeviceActivityController::handleEvent(const HIDValueEvent &event, const HIDElement &element)
{
    if (element.usage() == usageOfArrays && !arrayButton_->isChecked())
        return;
    const QByteArray value = event.bytes.isEmpty()
                                 ? QByteArray::number(quint32(event.integer), 16).rightJustified(8, '0')
                                 : event.bytes.toHex(' ');
    newLines_.prepend(QString::asprintf("%4d %08X:%08X %s\n", qint32(event.cookie), element.usagePage(),
                                        element.usage(), value.toUpper().constData()));
    update_.request();
}

void DeviceActivityController::updateActivityView()
{
    QScrollBar &scroller = *activityView_->verticalScrollBar();
    const int firstLine = scroller.value();
    QTextDocument &lines = *activityView_->document();
    QTextCursor(&lines).insertText(newLines_.join(QString()));
    if (const QTextBlock firstOld = lines.findBlockByNumber(mostLines); firstOld.isValid()) {
        QTextCursor oldest(firstOld);
        oldest.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
        oldest.removeSelectedText();
    }
    // Whoever has scrolled down to read keeps their lines in sight.
    scroller.setValue(firstLine == 0 ? 0 : firstLine + int(newLines_.size()));
    newLines_.clear();
}

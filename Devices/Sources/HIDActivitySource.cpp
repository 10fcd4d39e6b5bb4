#include "Devices/Sources/HIDActivitySource.h"

#include "Basics/TextScanner.h"
#include "Devices/DeviceProgramming.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Peribus/Peribus.h"
#include "Platform/Machine.h"
#include "Platform/TextFormat.h"

#include <algorithm>

using namespace Platform;

const Class HIDActivitySource::classObject{"HIDActivitySource", &ActivitySource::classObject};
const NotificationName HIDActivitySourceDidAnswerNotification{"HIDActivitySourceDidAnswerNotification"};

HIDActivitySource::HIDActivitySource(std::shared_ptr<VXHIDDevice> device) : device_(std::move(device))
{
    observations_.observe(DevicePreferencesChangedNotification, [this](const Notification &notification) {
        if (notification.sender == deviceType().get())
            post(ActivitySourceChangedNotification, this);
    });
    // Its number, which names and new blocks show.
    observations_.observe(HIDDeviceChangedNotification, device_.get(),
                          [this](const Notification &) { post(ActivitySourceChangedNotification, this); });
}

void HIDActivitySource::start()
{
    if (coordinator_)
        registration_ = coordinator_->addDeviceNotification(
            std::static_pointer_cast<HIDActivitySource>(shared_from_this()));
    ActivitySource::start();
}

/// Some devices take seconds to say that they don't answer.
void HIDActivitySource::awaitAnswers()
{
    constexpr double secondsAtMost = 0.5;
    longestWait_.startOnce(
        now() + secondsAtMost, [this] { answersCame(); }, WhileModal::Fire);
    const std::weak_ptr self = std::static_pointer_cast<HIDActivitySource>(shared_from_this());
    device_->hidDevice()->tasks().add([self] {
        Machine::current().mainLoop().callLater([self] {
            if (const auto source = self.lock())
                source->answersCame();
        });
    });
}

void HIDActivitySource::answersCame()
{
    if (std::exchange(hasAnswered_, true))
        return;
    longestWait_.invalidate();
    post(HIDActivitySourceDidAnswerNotification, this);
    if (DeviceProgramming::current)
        DeviceProgramming::current->eventWasHandled();
}

void HIDActivitySource::willBeRemoved()
{
    registration_.reset();
    if (coordinator_)
        coordinator_->detach();
}

// What it is

std::shared_ptr<DeviceType> HIDActivitySource::deviceType() const
{
    return KnownDevicesController::sharedController().deviceTypeForDevice(*device_);
}

QString HIDActivitySource::name() const
{
    const auto known = deviceType();
    return known ? known->product() : device_->product();
}

QString HIDActivitySource::manufacturer() const
{
    const auto known = deviceType();
    return known ? known->manufacturer() : device_->manufacturer();
}

QString HIDActivitySource::type() const
{
    return Peribus::nameOfUsagePage(device_->usagePage(), device_->usage());
}

bool HIDActivitySource::hidden() const
{
    const auto known = deviceType();
    return known && known->hidden;
}

QString HIDActivitySource::sourceDescriptor() const
{
    return formatted("HID:1:%@:%lu", device_->descriptorString(), index());
}

bool HIDActivitySource::matchesSourceDescriptor(const QString &pattern) const
{
    TextScanner scanner(pattern);
    const auto colonFollows = [&] { return scanner.scanLiteral(":"); };
    if (!scanner.scanLiteral("HID") || !colonFollows() || scanner.scanInt() != 1 || !colonFollows())
        return false;
    const quint32 fields[] = {device_->vendorID(), device_->productID(), device_->usagePage(),
                              device_->usage()};
    return std::ranges::all_of(
               fields,
               [&](quint32 field) { return scanner.vxw_intOrWildcardMatches(field) && colonFollows(); }) &&
           scanner.vxw_intOrWildcardMatches(qint64(index()));
}

// Events

/// A control whose device declares it without perhaps having it is there for certain once it gave an event.
void HIDActivitySource::handleEvent(const HIDValueEvent &event, VXHIDElement *element)
{
    if (!element || (event.cookie < isConfirmed_.size() && isConfirmed_[event.cookie]))
        return;
    isConfirmed_.resize(std::max<size_t>(isConfirmed_.size(), event.cookie + 1));
    isConfirmed_[event.cookie] = true;

    KnownDevicesController &knownDevices = KnownDevicesController::sharedController();
    const auto elementType = knownDevices.elementTypeForElement(*element);
    if (!elementType || !elementType->doubtful)
        return;
    elementType->doubtful = false;
    post(ElementPreferencesChangedNotification, elementType.get());
    post(DevicePreferencesChangedNotification, elementType->deviceType.lock().get());
    knownDevices.invalidate();
}

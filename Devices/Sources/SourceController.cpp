#include "Devices/Sources/SourceController.h"

#include "Basics/Localizers.h"
#include "Basics/StartupStep.h"
#include "Devices/Controls/HIDAdditions.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"
#include "Peribus/Peribus.h"
#include "Platform/Log.h"
#include "Platform/Machine.h"

#include <algorithm>

using namespace Platform;

const Class SourceController::classObject{"SourceController", &Object::classObject};

const NotificationName SourceControllerWillAddSourceNotification{"SourceControllerWillAddSourceNotification"};
const NotificationName SourceControllerDidAddSourceNotification{"SourceControllerDidAddSourceNotification"};
const NotificationName SourceControllerWillRemoveSourceNotification{
    "SourceControllerWillRemoveSourceNotification"};
const NotificationName SourceControllerDidRemoveSourceNotification{
    "SourceControllerDidRemoveSourceNotification"};
const NotificationName SourceControllerSourceListDidChangeNotification{
    "SourceControllerSourceListDidChangeNotification"};

namespace
{

std::shared_ptr<VXHIDDevice> deviceOf(const Notification &notification)
{
    return notification.info[PeribusDeviceKey].value<std::shared_ptr<VXHIDDevice>>();
}

bool isStartupDevice(const Notification &notification)
{
    return notification.info[PeribusStartupDeviceKey].toBool();
}

} // namespace

/// Never destroyed, like the devices.
SourceController &SourceController::sharedSourceController()
{
    static SourceController &controller = *new SourceController;
    return controller;
}

SourceController::SourceController()
{
    observations_.observe(PeribusWillAddDeviceNotification,
                          [this](const Notification &notification) { hidDeviceWillBeAdded(notification); });
    observations_.observe(PeribusDidAddDeviceNotification,
                          [this](const Notification &notification) { hidDeviceWasAdded(notification); });
    observations_.observe(PeribusWillRemoveDeviceNotification, [this](const Notification &notification) {
        if (const auto source = activitySourceForHIDDevice(*as<VXHIDDevice>(notification.sender)))
            source->willBeRemoved();
    });
    observations_.observe(PeribusDidRemoveDeviceNotification, [this](const Notification &notification) {
        if (const auto source = activitySourceForHIDDevice(*as<VXHIDDevice>(notification.sender))) {
            removeSource(source);
            post(SourceControllerSourceListDidChangeNotification, this);
        }
    });
    for (const auto &name :
         {DeviceTypesControllerTypeListChangedNotification, DevicePreferencesChangedNotification})
        observations_.observe(name, [this](const Notification &) { deviceTypesChanged(); });

    postStartupStep(this, localized("Inspecting attached devices…"));
    buildExistingSources();
}

void SourceController::enable()
{
    if (enabled_)
        return;
    enabled_ = true;
    buildExistingSources();
}

void SourceController::disable()
{
    if (!enabled_)
        return;
    enabled_ = false;
    for (const auto &source : Sources(sources_)) {
        logLine("source removed: " + source->description());
        source->willBeRemoved();
        removeSource(source);
    }
    post(SourceControllerSourceListDidChangeNotification, this);
}

// Devices come and go

void SourceController::buildExistingSources()
{
    for (const auto &device : Peribus::sharedManager().devices()) {
        const auto source = addSource(device);
        post(SourceControllerDidAddSourceNotification, source.get());
        logLine("hid source rebuilt: " + device->description());
        prepareLater(source, false);
    }
}

void SourceController::hidDeviceWillBeAdded(const Notification &notification)
{
    if (!enabled_ || isOrphanedDevice(*deviceOf(notification)))
        return;
    post(SourceControllerWillAddSourceNotification, addSource(deviceOf(notification)).get(),
         {{SourceControllerIsStartupSource, isStartupDevice(notification)}});
}

void SourceController::hidDeviceWasAdded(const Notification &notification)
{
    const auto device = deviceOf(notification);
    if (!enabled_ || isOrphanedDevice(*device))
        return;
    // The sources may have been disabled when the device was announced.
    if (!activitySourceForHIDDevice(*device))
        hidDeviceWillBeAdded(notification);
    logLine(formatted("hid device added: %@ (%@)", device->product(), device->manufacturer()));
    prepareLater(activitySourceForHIDDevice(*device), isStartupDevice(notification));
}

std::shared_ptr<HIDActivitySource> SourceController::addSource(const std::shared_ptr<VXHIDDevice> &device)
{
    const auto source = std::make_shared<HIDActivitySource>(device);
    sources_.push_back(source);
    sort();
    return source;
}

/// Events of the devices that run already come in between.
void SourceController::prepareLater(const std::shared_ptr<HIDActivitySource> &source, bool isStartupSource)
{
    Machine::current().mainLoop().callLater(
        [this, source, isStartupSource] { prepare(source, isStartupSource); });
}

void SourceController::prepare(const std::shared_ptr<HIDActivitySource> &source, bool isStartupSource)
{
    if (source->coordinator() || !std::ranges::count(sources_, source))
        return;
    if (const QString problem = problemOfDevice(*source->device()); !problem.isEmpty())
        logLine(problem);
    source->setCoordinator(DeviceCoordinator::deviceCoordinatorWithDevice(source->device()));
    sort();
    source->coordinator()->initUserClientInterface();
    source->start();
    post(SourceControllerDidAddSourceNotification, source.get(),
         {{SourceControllerIsStartupSource, isStartupSource}});
    source->awaitAnswers();
    post(SourceControllerSourceListDidChangeNotification, this);
}

void SourceController::removeSource(const std::shared_ptr<HIDActivitySource> &source)
{
    source->stop();
    post(SourceControllerWillRemoveSourceNotification, source.get());
    std::erase(sources_, source);
    post(SourceControllerDidRemoveSourceNotification, source.get());
}

void SourceController::deviceTypesChanged()
{
    sort();
    post(SourceControllerSourceListDidChangeNotification, this);
}

void SourceController::sort()
{
    std::ranges::stable_sort(
        sources_, [](const auto &one, const auto &other) { return one->compareSourceName(*other) < 0; });
}

// Finding a source

SourceController::Sources SourceController::configurableHIDSources() const
{
    Sources found;
    std::ranges::copy_if(sources_, std::back_inserter(found), [](const auto &source) {
        const auto &coordinator = source->coordinator();
        return !source->hidden() && coordinator && coordinator->userClientInterface() &&
               coordinator->hasConfigurableDriverProperties() && coordinator->isAvailable();
    });
    return found;
}

std::shared_ptr<HIDActivitySource>
SourceController::activitySourceForHIDDevice(const VXHIDDevice &device) const
{
    const auto found =
        std::ranges::find_if(sources_, [&](const auto &source) { return source->device().get() == &device; });
    return found == sources_.end() ? nullptr : *found;
}

std::shared_ptr<HIDActivitySource> SourceController::activitySourceForAttributes(const HIDDevice &attributes,
                                                                                 bool mustBeUsable) const
{
    // A virtual device that is gone for good is replaced by one of its name.
    const quint32 which = !isCorvaneVirtualDevice(attributes) ? HIDDevice::Index
                          : isOrphanedDevice(attributes)      ? HIDDevice::Product
                                                              : HIDDevice::SerialNumber;
    const auto found = std::ranges::find_if(sources_, [&](const auto &source) {
        return (source->coordinator() || !mustBeUsable) &&
               source->device()->matches(attributes, kindFieldsOf(attributes) | which);
    });
    return found == sources_.end() ? nullptr : *found;
}

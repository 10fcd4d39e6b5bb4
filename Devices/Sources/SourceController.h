#pragma once

#include "Devices/Sources/HIDActivitySource.h"

/// The input sources: one for each attached device that the program uses. It follows the devices that come
/// and go, and tells everybody else when they can be used.
class SourceController : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    /// Enabled by the first call.
    static SourceController &sharedSourceController();

    void enable();
    /// Lets go of all devices.
    void disable();

    using Sources = std::vector<std::shared_ptr<HIDActivitySource>>;
    /// By their names.
    const Sources &allSources() const { return sources_; }

    /// Those that the user is offered driver configurations for.
    Sources configurableHIDSources() const;

    /// Null when there is none.
    std::shared_ptr<HIDActivitySource> activitySourceForHIDDevice(const VXHIDDevice &device) const;
    /// The one that a stored record means: the same kind and the same number among identical devices, or, of
    /// virtual devices, the same serial number. Null while none of that kind can be used, or with
    /// `mustBeUsable` false, while none is attached.
    std::shared_ptr<HIDActivitySource> activitySourceForAttributes(const HIDDevice &attributes,
                                                                   bool mustBeUsable = true) const;

private:
    SourceController();

    void buildExistingSources();
    std::shared_ptr<HIDActivitySource> addSource(const std::shared_ptr<VXHIDDevice> &device);
    void prepareLater(const std::shared_ptr<HIDActivitySource> &source, bool isStartupSource);
    void prepare(const std::shared_ptr<HIDActivitySource> &source, bool isStartupSource);
    void removeSource(const std::shared_ptr<HIDActivitySource> &source);
    void sort();

    void hidDeviceWillBeAdded(const Platform::Notification &notification);
    void hidDeviceWasAdded(const Platform::Notification &notification);
    void deviceTypesChanged();

    Sources sources_;
    bool enabled_ = true;
    Platform::Observations observations_;
};

/// From a source that comes. It can't be used yet.
extern const Platform::NotificationName SourceControllerWillAddSourceNotification;
/// From a source that can be used now. A device that was there when the sources were enabled is announced
/// twice: at once, when it has no coordinator yet, and when it can be used.
extern const Platform::NotificationName SourceControllerDidAddSourceNotification;
extern const Platform::NotificationName SourceControllerWillRemoveSourceNotification;
extern const Platform::NotificationName SourceControllerDidRemoveSourceNotification;
/// From the controller, after changes of the list or of names in it.
extern const Platform::NotificationName SourceControllerSourceListDidChangeNotification;
/// With sources that come: whether the device was there when the program started.
inline constexpr auto SourceControllerIsStartupSource = "SourceControllerIsStartupSource";

#pragma once

#include "Peribus/VXHIDDevice.h"

#include <functional>

/// Whoever wants to hear of what happens on devices.
class HIDEventHandler
{
public:
    virtual ~HIDEventHandler() = default;

    /// The element is null when the device's control has none of its own.
    virtual void handleEvent(const HIDValueEvent &event, VXHIDElement *element) = 0;
};

/// Events are delivered as long as somebody holds this. Null when the registration was refused.
using HIDRegistration = std::shared_ptr<void>;

/// The handlers of one control, one device or all devices, in the order in which they registered. They are
/// not owned.
class HIDEventHandlers
{
public:
    bool isEmpty() const { return !entries_ || entries_->empty(); }

    /// A handler hears of an event once, however often it registered. When its registration ends, `ended` is
    /// called and has to call `removeEnded`.
    HIDRegistration add(const std::shared_ptr<HIDEventHandler> &handler, const std::function<void()> &ended);
    void removeEnded();

    /// Handlers may come and go meanwhile. That counts from the next event on.
    void deliver(const HIDValueEvent &event, VXHIDElement *element) const;

private:
    struct Entry {
        std::weak_ptr<HIDEventHandler> handler;
        std::weak_ptr<void> registration;
    };
    using Entries = std::vector<Entry>;

    Entries &changeableEntries();

    std::shared_ptr<Entries> entries_;
};

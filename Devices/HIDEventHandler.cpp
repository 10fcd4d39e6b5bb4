#include "Devices/HIDEventHandler.h"

/// A list that is being delivered to stays as it is, and the change is made to a copy. So events cost no
/// copies.
HIDEventHandlers::Entries &HIDEventHandlers::changeableEntries()
{
    if (!entries_)
        entries_ = std::make_shared<Entries>();
    else if (entries_.use_count() > 1)
        entries_ = std::make_shared<Entries>(*entries_);
    return *entries_;
}

HIDRegistration HIDEventHandlers::add(const std::shared_ptr<HIDEventHandler> &handler,
                                      const std::function<void()> &ended)
{
    Entries &entries = changeableEntries();
    for (const Entry &entry : entries)
        if (entry.handler.lock() == handler)
            return entry.registration.lock();
    const HIDRegistration registration(handler.get(), [ended](void *) { ended(); });
    entries.push_back({handler, registration});
    return registration;
}

void HIDEventHandlers::removeEnded()
{
    std::erase_if(changeableEntries(), [](const Entry &entry) { return entry.registration.expired(); });
}

void HIDEventHandlers::deliver(const HIDValueEvent &event, VXHIDElement *element) const
{
    if (isEmpty())
        return;
    const std::shared_ptr<const Entries> entries = entries_;
    for (const Entry &entry : *entries)
        if (const auto handler = entry.handler.lock())
            handler->handleEvent(event, element);
}

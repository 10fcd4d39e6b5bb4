#include "Platform/HID/HIDPresence.h"

namespace Platform
{

void HIDPresence::watch(Handler attached, Handler removed)
{
    watcher_ = std::make_shared<Watcher>(Watcher{std::move(attached), std::move(removed)});
    for (const auto &device : devices_)
        tell(&Watcher::attached, device);
}

void HIDPresence::add(const std::shared_ptr<HIDInterface> &device)
{
    devices_.push_back(device);
    tell(&Watcher::attached, device);
}

void HIDPresence::remove(const std::shared_ptr<HIDInterface> &device)
{
    if (std::erase(devices_, device))
        tell(&Watcher::removed, device);
}

void HIDPresence::tell(Handler Watcher::*handler, const std::shared_ptr<HIDInterface> &device)
{
    if (!watcher_)
        return;
    mainLoop_.callLater([watcher = std::weak_ptr(watcher_), handler, device] {
        const auto present = watcher.lock();
        if (present && (*present).*handler)
            ((*present).*handler)(device);
    });
}

} // namespace Platform

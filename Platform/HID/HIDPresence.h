#pragma once

#include "Platform/HID/HID.h"
#include "Platform/MainLoop.h"

namespace Platform
{

/// Keeps the list of the devices that are present and tells who watches it, always in a later turn of the
/// main loop.
class HIDPresence : public HIDSystem
{
public:
    explicit HIDPresence(MainLoop &mainLoop) : mainLoop_(mainLoop) {}

    void watch(Handler attached, Handler removed) override;
    void stopWatching() override { watcher_.reset(); }

protected:
    void add(const std::shared_ptr<HIDInterface> &device);
    void remove(const std::shared_ptr<HIDInterface> &device);
    const std::vector<std::shared_ptr<HIDInterface>> &devices() const { return devices_; }

private:
    struct Watcher {
        Handler attached;
        Handler removed;
    };
    void tell(Handler Watcher::*handler, const std::shared_ptr<HIDInterface> &device);

    MainLoop &mainLoop_;
    std::vector<std::shared_ptr<HIDInterface>> devices_;
    std::shared_ptr<Watcher> watcher_;
};

} // namespace Platform

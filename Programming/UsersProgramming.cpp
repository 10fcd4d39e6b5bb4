#include "Devices/DeviceProgramming.h"
#include "Programming/Configurations/ControllerPage.h"
#include "Programming/Sources/SourceElement.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/VirtualDevices/VirtualDeviceController.h"

namespace
{

/// The tree that devices work on.
struct UsersProgramming : DeviceProgramming {
    UsersProgramming() { current = this; }
    void eventWasHandled() override
    {
        static const RootGroup &root = *RootGroup::defaultRootGroup(); // every event comes here
        root.pageController()->updatePages();
    }
    std::shared_ptr<HIDDeviceAttributes> virtualDeviceWithSerialNumber(const QString &number) const override
    {
        const auto device = VirtualDeviceController::sharedController().virtualDeviceWithSerialNumber(number);
        return device ? device->deviceAttributes() : nullptr;
    }
    bool usesDevice(const HIDDevice &device) const override
    {
        const auto blocks = RootGroup::defaultRootGroup()->allDescendantsOfKind<SourceElement>();
        return std::ranges::any_of(blocks, [&](const auto &block) {
            const auto record = block->identity() ? block->identity()->deviceAttributes() : nullptr;
            return record && device.matches(*record, HIDDevice::Kind);
        });
    }
    void collectDriverProperties(DriverMaps &maps, const HIDDevice &device) const override
    {
        ControllerPage::collectDriverProperties(*RootGroup::defaultRootGroup(), maps, device);
    }
};

/// Never destroyed, like the tree.
[[maybe_unused]] const UsersProgramming &programming = *new UsersProgramming;

} // namespace

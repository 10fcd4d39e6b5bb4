#include "Programming/UsersProgramming.h"

#include "Applications/ProcessMonitor.h"
#include "Basics/CorvaneUndoManager.h"
#include "Devices/DeviceProgramming.h"
#include "Programming/Configurations/ControllerPage.h"
#include "Programming/Sources/SourceElement.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/VirtualDevices/VirtualDeviceController.h"

namespace
{

/// The tree that devices work on.
struct UsersProgramming : DeviceProgramming {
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

/// No edit is an event, and blocks that are edited or undone together settle once, at the end.
void carryOut(const std::function<void()> &edit)
{
    const Pass::Settling settling;
    edit();
}

/// Say the page "In mail" lights a key while its Toggle is ON, the page "In the game" does so with another
/// Toggle, and the game comes to the front. Both pages hear of that one after the other, and settle when both
/// have: else the one that goes would still say ON for the light. Only then do Application blocks turn ON and
/// act, so that what "In the game" does goes by how its keys stand now.
void tellOfApplications(const std::function<void()> &tell)
{
    {
        const Pass::Change change;
        tell();
    }
    RootGroup::defaultRootGroup()->pageController()->updatePages();
}

} // namespace

void connectUsersProgramming()
{
    static UsersProgramming &programming = *new UsersProgramming; // never destroyed, like the tree
    DeviceProgramming::current = &programming;
    CorvaneUndoManager::carryOut = carryOut;
    ProcessMonitor::tellAll = tellOfApplications;
    ElementGroup::virtualDeviceWithDictionary = [](const QVariantMap &dictionary) {
        return std::shared_ptr<CorvaneElement>(VirtualDevice::virtualDeviceWithDictionary(dictionary));
    };
}

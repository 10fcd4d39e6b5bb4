#include "Common/CorvaneController.h"

#include "Common/CorvanePrefs.h"
#include "Common/DriverInterface/MasterDriverInterface.h"
#include "Common/Elements/ElementIdentifier.h"
#include "Common/Elements/RootGroup.h"
#include "Common/SourceController/SourceController.h"
#include "Common/ProductFolder.h"
#include "Platform/Machine.h"

#include <cstdlib>

using namespace Platform;

namespace
{

const NotificationName PrefsControllerPrefsChanged{"PrefsControllerPrefsChanged"};

void startVirtualNubsIfEnabled()
{
    if (CorvanePrefs::sharedPrefs().masterEnable)
        MasterDriverInterface::sharedInterface().startVirtualNubs();
}

} // namespace

CorvaneController &CorvaneController::sharedInstance()
{
    static CorvaneController controller;
    return controller;
}

ScriptComponent &CorvaneController::appleScriptComponent() { return Machine::current().scripts(); }

CorvaneController::CorvaneController()
{
    srandom(unsigned(secondsSinceReferenceDate()));
    makeApplicationSupportFolder();

    observations_.observe(PrefsControllerPrefsChanged,
                          [](const Notification &) { startVirtualNubsIfEnabled(); });
    observations_.observe(MasterDriverInterfaceConnectedNotification, [this](const Notification &) {
        if (running_)
            startVirtualNubsIfEnabled();
    });
}

void CorvaneController::buildTree()
{
    const auto root = RootGroup::defaultRootGroup();
    root->rebuild();
    root->updateChildrenActiveState();
    running_ = true;
}

void CorvaneController::start()
{
    MasterDriverInterface::sharedInterface().startVirtualNubs();
    SourceController::sharedSourceController().enable();
    buildTree();
}

void CorvaneController::stop()
{
    if (!running_)
        return;
    SourceController::sharedSourceController().disable();
    MasterDriverInterface::sharedInterface().stopVirtualNubs();
    MasterDriverInterface::sharedInterface().close();
    running_ = false;
}

void CorvaneController::flush()
{
    RootGroup::defaultRootGroup()->tearDown();
    SourceController::sharedSourceController().disable();
    MasterDriverInterface::sharedInterface().close();
    running_ = false;
}

void CorvaneController::rebuild()
{
    MasterDriverInterface::sharedInterface().startVirtualNubs();
    SourceController::sharedSourceController().enable();
    buildTree();
}

void CorvaneController::suspend()
{
    RootGroup::defaultRootGroup()->suspend();
    SourceController::sharedSourceController().disable();
    MasterDriverInterface::sharedInterface().stopVirtualNubs();
    MasterDriverInterface::sharedInterface().close();
}

void CorvaneController::resume()
{
    MasterDriverInterface::sharedInterface().startVirtualNubs();
    SourceController::sharedSourceController().enable();
    const auto root = RootGroup::defaultRootGroup();
    root->resume();
    root->updateChildrenActiveState();
}

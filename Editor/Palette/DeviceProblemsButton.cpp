#include "Editor/Palette/DeviceProblemsButton.h"

#include "Basics/Localizers.h"
#include "Devices/UsedDevices.h"
#include "Editor/Shared/Alerts.h"
#include "Editor/Shared/Commands.h"
#include "Engine/DriverState.h"
#include "Kit/Look.h"
#include "Platform/Machine.h"
#include "Programming/Tree/ElementCollection.h"
#include "Programming/VirtualDevices/VirtualDeviceController.h"

using namespace Platform;

namespace
{

QStringList problems()
{
    const bool lacksDevices = VirtualDeviceController::sharedController().hasRefusedDevices();
    return problemsOfUsedDevices() + (lacksDevices ? Machine::current().hid().problems() : QStringList());
}

} // namespace

DeviceProblemsButton::DeviceProblemsButton(QWidget *parent)
    : QPushButton(Look::listIcon("TriangleWarningIcon"), localized("Devices Unavailable…"), parent)
{
    setAccessibleName(text());
    setFocusPolicy(Qt::TabFocus);
    connect(this, &QPushButton::clicked, [this] {
        if (driverState().status != Driver::Works)
            Commands::perform(Command::LoadDriver, this);
        else
            showAlert(localized("Gantrix cannot use all devices"), problems().join("\n\n"));
    });
    observeDriverState(observations_, [this] { refresh_.request(); });
    // A keyboard matters from the moment that it has a block.
    observations_.observe(ElementCollectionChildrenChanged,
                          [this](const Notification &) { refresh_.request(); });
    follow();
}

void DeviceProblemsButton::follow() { setHidden(problems().isEmpty()); }

#include "Editor/Palette/DeviceProblemsButton.h"

#include "Basics/Localizers.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/UsedDevices.h"
#include "Editor/Shared/Alerts.h"
#include "Kit/Look.h"
#include "Platform/Machine.h"
#include "Programming/VirtualDevices/VirtualDevice.h"

using namespace Platform;

namespace
{

QStringList problems() { return problemsOfUsedDevices() + Machine::current().hid().problems(); }

} // namespace

DeviceProblemsButton::DeviceProblemsButton(QWidget *parent)
    : QPushButton(Look::listIcon("TriangleWarningIcon"), localized("Devices Unavailable…"), parent)
{
    setAccessibleName(text());
    setFocusPolicy(Qt::TabFocus);
    connect(this, &QPushButton::clicked,
            [] { showAlert(localized("Gantrix cannot use all devices"), problems().join("\n\n")); });
    const auto follow = [this] { setHidden(problems().isEmpty()); };
    for (const auto &name : {SourceControllerSourceListDidChangeNotification, VirtualDevice_Started})
        observations_.observe(name, [=](const Notification &) { follow(); });
    follow();
}

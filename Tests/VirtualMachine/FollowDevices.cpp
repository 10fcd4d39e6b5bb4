#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Peribus/Peribus.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Programming/Sources/SourceElement.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/UsersProgramming.h"

#include <QCoreApplication>

#include <cstdio>

using namespace Platform;

/// Writes what the framework makes of the devices, and follows one key of the keyboard in a Button block.
namespace
{

/// Writes the values that it is given.
class WitnessElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    std::span<const ConnectionRow> inputRows() const override
    {
        static constexpr ConnectionRow rows[] = {{ConnectionType::Binary, 90}};
        return rows;
    }
    bool updateOutputValue(bool) override
    {
        std::printf("The Button block gives %d.\n", connections().inputAtIndex(0)->value());
        std::fflush(stdout);
        return false;
    }
};
const ElementClass WitnessElement::classObject{
    "WitnessElement", ActionElement::classObject, makeElement<WitnessElement>, {.type = "Witness"}};

void list(VXHIDDevice &device)
{
    QStringList names;
    for (const auto &element : device.elements())
        names << element->name();
    std::printf("%s by %s is a %s with %s.\n", qPrintable(device.product()),
                qPrintable(device.manufacturer()),
                qPrintable(Peribus::nameOfUsagePage(device.usagePage(), device.usage())),
                qPrintable(names.join(", ").left(200)));
    std::fflush(stdout);
}

/// A page with a Button block for the key B.
void follow(const HIDActivitySource &keyboard)
{
    for (const auto &element : keyboard.device()->elements()) {
        if (element->usagePage() != 7 || element->usage() != 5)
            continue;
        const auto type = KnownDevicesController::sharedController().elementTypeForElement(*element);
        QVariantMap button = SourceElement::dictionaryForElement(*type, keyboard.device()->attributes());
        button.insert("Identifier", "256");
        const auto root = RootGroup::defaultRootGroup();
        root->buildPages({QVariantMap{
            {"Type", "Page"},
            {"Elements", QVariantList{button, QVariantMap{{"Type", "Witness"}, {"Identifier", "512"}}}},
            {"Connections", QVariantMap{{"640", "256"}}}}});
        root->enable();
    }
}

} // namespace

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    LinuxMachine machine;
    connectUsersProgramming();
    Peribus::createElements = true;
    Observations observations;
    observations.observe(PeribusDidAddDeviceNotification, [](const Notification &added) {
        list(*added.info.value(PeribusDeviceKey).value<std::shared_ptr<VXHIDDevice>>());
    });
    observations.observe(SourceControllerDidAddSourceNotification, [](const Notification &added) {
        const auto *source = as<HIDActivitySource>(added.sender);
        if (source && source->coordinator() && source->device()->isKeyboard())
            follow(*source);
    });
    SourceController::sharedSourceController().enable();
    return machine.mainLoop().run();
}

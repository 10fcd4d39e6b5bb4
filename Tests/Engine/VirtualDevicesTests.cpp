#include "Programming/VirtualDevices/VirtualDeviceKinds.h"

#include "Basics/CorvanePrefs.h"
#include "Basics/ProductFolder.h"
#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"
#include "Engine/CorvaneController.h"
#include "Output/Driver/MasterDriver.h"
#include "Output/Driver/VirtualDeviceRecords.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Configurations/USBMousePage.h"
#include "Programming/VirtualDevices/VirtualDeviceController.h"
#include "Programming/VirtualDevices/VirtualSourceElement.h"
#include "Support/Programming.h"
#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

QVariantMap deviceDictionary(const char *className, const char *name, quint64 identifier,
                             QVariantMap settings = {})
{
    settings.insert({{"Class", className}, {"Type", ""}, {"Name", name}, {"SerialNumber", identifier}});
    return settings;
}

HIDElementAttributes control(quint32 page, quint32 usage,
                             std::shared_ptr<HIDDeviceAttributes> device = nullptr)
{
    return HIDElementAttributes(HIDElementFields{{.cookie = 3, .usagePage = page, .usage = usage}},
                                std::move(device));
}

class VirtualDevicesTest : public testing::Test
{
protected:
    ~VirtualDevicesTest() override { engine.flush(); }

    void start(const QVariantList &programming)
    {
        CorvanePrefs::sharedPrefs().userWrittenPrefs = true;
        useOwnChoiceOfDevices();
        ASSERT_TRUE(writePropertyListFile(applicationSupportFolder() + "/Programming.plist", programming));
        engine.start();
        testMachine().settle();
    }
    std::shared_ptr<VirtualDevice> device(size_t index = 0) const
    {
        return VirtualDeviceController::sharedController().devices().at(index);
    }
    /// What the devices did since the last call, without the times.
    QString events() const
    {
        testMachine().settle();
        QStringList lines = testMachine().desktop().takeEvents();
        for (QString &line : lines)
            line = line.section(' ', 1);
        return lines.join(", ");
    }
    QString report(quint32 page, quint32 usage, qint64 value, size_t index = 0) const
    {
        const bool isTaken = device(index)->reportValue(value, control(page, usage));
        return events() + (isTaken ? "" : "refused");
    }

    CorvaneController &engine = CorvaneController::sharedInstance();
    const std::shared_ptr<RootGroup> root = RootGroup::defaultRootGroup();
};

/// Games and documents know the controls by their places in these.
TEST_F(VirtualDevicesTest, DescriptorsNeverChange)
{
    const std::tuple<const char *, QVariantMap, quint32, const char *> cases[] = {
        {"VirtualMouse",
         {},
         7,
         "05010902A1010901A100 05091901290515002501950575018102 951B75018101 05011581257F3699F8466707550D"
         "09300931750895028106 3681FF467F005500093895018106 C0C0"},
        {"VirtualMouse",
         {{"ButtonCount", 40}, {"ScrollWheel", false}},
         6,
         "05010902A1010901A100 05091901292015002501952075018102 05011581257F3699F8466707550D"
         "09300931750895028106 C0C0"},
        {"VirtualJoystick",
         {},
         15,
         "05010904A1010901A100 05091901291415002501750195148102 952C8101 05010930093116000026FF00950275108102"
         "093695018102 0939150125083500460E016644007504950181027504 8101 C0C0"},
        {"VirtualPointer",
         {{"BarrelSwitch", false}, {"TipPressure", true}, {"Twist", true}},
         8,
         "050D0901A1010902A100 0501751095016511550E 0930160000268007360000468007 8102"
         "0931160000263804360000463804 8102 050D3500450065005500"
         "0942094509322501750195038102 950D8101 0930094116000026FF00750895028102 C0C0"},
        {"VirtualTest",
         {},
         0,
         "05010902A1010901A100 05091901290815002501750195088102 05010930093109381581257F750895038106"
         "050C0A380295018106 C0C0"}};
    for (const auto &[className, settings, reportLength, descriptor] : cases) {
        const auto made =
            VirtualDevice::virtualDeviceWithDictionary(deviceDictionary(className, "Ä", 255, settings));
        const auto definition = VirtualDeviceDefinition::fromRecord(made->deviceDefinition()).value();
        EXPECT_EQ(definition.descriptor.toHex(), QByteArray::fromHex(descriptor).toHex()) << className;
        EXPECT_EQ(std::pair(definition.reportLength, definition.name + made->serialNumber()),
                  std::pair(reportLength, QString("ÄFF")));
        EXPECT_EQ(
            VirtualDevice::virtualDeviceWithDictionary(made->dictRepresentation())->dictRepresentation(),
            made->dictRepresentation());
    }
    for (const QVariantMap &refused :
         {deviceDictionary("VirtualMouse", "", 1, {{"VendorID", 65536}}),
          deviceDictionary("VirtualDevice", "", 1), deviceDictionary("ElementPage", "", 1),
          QVariantMap{{"Class", "VirtualMouse"}, {"Name", ""}}})
        EXPECT_FALSE(VirtualDevice::virtualDeviceWithDictionary(refused));
}

TEST_F(VirtualDevicesTest, ValuesReachTheirControls)
{
    start({deviceDictionary("VirtualMouse", "M", 0x100, {{"ZAxis", true}}),
           deviceDictionary("VirtualJoystick", "J", 0x200, {{"HasRYAxis", true}, {"MaximumAxisValue", 1023}}),
           deviceDictionary("VirtualPointer", "T", 0x300,
                            {{"BarrelSwitch", false}, {"Twist", true}, {"YAxisMinimum", -9}})});
    EXPECT_EQ(events(), "M appears, J appears, J 01:30 512, J 01:31 512, J 01:34 512, T appears");
    const std::tuple<size_t, quint32, quint32, qint64, const char *> steps[] = {
        {0, 1, 0x30, 300, "M 01:30 127"},
        {0, 1, 0x30, 300, "M 01:30 127"},
        {0, 1, 0x31, -200, "M 01:31 -127"},
        {0, 9, 4, 1, "M 09:04 1"}, // without moving again
        {0, 1, 0x38, 3, "M 01:38 3"},
        {0, 1, 0x38, 3, "M 01:38 3"},
        {0, 1, 0x38, 0, ""},
        {0, 1, 0x32, -1, "M 01:32 -1"},
        {0, 9, 1, 1, "refused"}, // in the editor
        {0, 9, 6, 1, "refused"},
        {1, 1, 0x31, 5000, "J 01:31 1023"},
        {1, 1, 0x31, -5, "J 01:31 0"},
        {1, 1, 0x34, 300, "J 01:34 300"},
        {1, 1, 0x36, 7, "J 01:36 7"},
        {1, 1, 0x39, 9, "J 01:39 8"},
        {1, 1, 0x32, 1, "refused"},
        {1, 9, 20, 1, "J 09:14 1"},
        {1, 9, 20, 2, ""},
        {1, 9, 21, 1, "refused"},
        // The pen moves about its place until all see it there.
        {2, 1, 0x31, -20000, "T 01:30 1, T 01:31 -16384, T 0D:32 1, T 01:30 0, T 01:30 1, T 01:30 0"},
        {2, 1, 0x30, 500, "T 01:30 501, T 01:30 500, T 01:30 499, T 01:30 500"},
        {2, 13, 0x45, 1, "T 0D:45 1"},
        {2, 13, 0x45, 2, "refused"},
        {2, 13, 0x41, 300, "T 01:30 501, T 0D:41 255, T 01:30 500, T 01:30 499, T 01:30 500"},
        {2, 13, 0x30, 1, "refused"}};
    for (const auto &[index, page, usage, value, expected] : steps)
        EXPECT_EQ(report(page, usage, value, index), expected) << index << " " << usage << " " << value;
}

TEST_F(VirtualDevicesTest, AKeyWhoseDeviceIsGonePressesTheNamesakeThatRuns)
{
    start({deviceDictionary("VirtualJoystick", "Stick", 0x100, {{"Enabled", false}}),
           deviceDictionary("VirtualJoystick", "Stick", 0x200)});
    HIDDeviceFields gone = device()->deviceAttributes()->fields();
    gone.serialNumber = "300";
    gone.product = "Stick";
    const auto &controller = VirtualDeviceController::sharedController();
    EXPECT_EQ(controller.bestVirtualDeviceForAttributes(HIDDeviceAttributes(gone)), device(1));
}

TEST_F(VirtualDevicesTest, NobodyIsOfferedThatThePenIsNear)
{
    start({deviceDictionary("VirtualPointer", "T", 0x100)});
    const auto type =
        KnownDevicesController::sharedController().deviceTypeForDevice(*device()->deviceAttributes());
    ASSERT_TRUE(type);
    EXPECT_TRUE(type->elementTypeForUsagePage(13, 0x32, false)->hidden);
    EXPECT_FALSE(type->elementTypeForUsagePage(13, 0x42, false)->hidden);
}

TEST_F(VirtualDevicesTest, ADeviceIsInTheDriverExactlyWhileItShouldRun)
{
    start({deviceDictionary("VirtualPointer", "On", 0x100),
           deviceDictionary("VirtualPointer", "Off", 0x200, {{"Enabled", 0}})});
    EXPECT_EQ(events(), "On appears");
    engine.suspend();
    EXPECT_EQ(events(), "On goes");
    engine.resume();
    EXPECT_EQ(events(), "On appears");
    MasterDriver::load();
    EXPECT_EQ(events(), "On goes, On appears");

    const auto on = device();
    on->doChange("Name", "New");
    EXPECT_EQ(events(), "On goes, New appears");
    on->generateIdentifier(false);
    EXPECT_EQ(events(), "New goes, New appears");
    root->doRemoveChildren({on});
    on->doChange("Twist", true);
    EXPECT_EQ(events(), "New goes");
    device()->doEnable();
    EXPECT_EQ(events(), "Off appears");
    EXPECT_EQ(SourceController::sharedSourceController().allSources().size(), 1u);
    engine.flush();
    EXPECT_EQ(events(), "Off goes");
}

TEST_F(VirtualDevicesTest, TheOldFileGoesOnceTheProgrammingHoldsItsDevices)
{
    const QString file = applicationSupportFolder() + "/Virtual Devices.plist";
    const QVariantMap held = deviceDictionary("VirtualMouse", "Held", 0x100);
    ASSERT_TRUE(
        writePropertyListFile(file, QVariantList{held, deviceDictionary("VirtualMouse", "Old", 0x200)}));
    start({held});
    EXPECT_EQ(events(), "Held appears, Old appears");

    const QString document = applicationSupportFolder() + "/Programming.plist";
    ASSERT_TRUE(QFile::remove(document) && QDir().mkdir(document));
    EXPECT_FALSE(root->writeToFile());
    EXPECT_TRUE(QFile::exists(file));
    QDir().rmdir(document);
    EXPECT_TRUE(root->writeToFile());
    EXPECT_FALSE(QFile::exists(file));
    engine.flush();
    engine.rebuild();
    EXPECT_EQ(events(), "Held goes, Old goes, Held appears, Old appears");
}

TEST_F(VirtualDevicesTest, AConfigurationChangesWhatTheSystemGetsWhileItIsActive)
{
    start({deviceDictionary("VirtualMouse", "M", 0x100), deviceDictionary("VirtualMouse", "Other", 0x200)});
    const auto sources = SourceController::sharedSourceController().configurableHIDSources();
    ASSERT_EQ(sources.size(), 2u);
    const auto page = as<USBMousePage>(ControllerPage::controllerPageWithDevice(*sources[0]->device()));
    ASSERT_TRUE(page);
    EXPECT_EQ(page->title(), "M Configuration");
    root->doAddChildren({page});
    events();

    const auto fourActsLike = [&](int button) {
        const QVariantMap action{{"ActionUsagePage", 9}, {"ActionUsage", button}};
        page->doModifyActionsWithChanges({{"9", QVariantMap{{"4", action}}}});
        return events();
    };
    fourActsLike(5);
    EXPECT_EQ(report(9, 4, 1), "M 09:05 1");
    EXPECT_EQ(report(9, 4, 1, 1), "Other 09:04 1");
    EXPECT_EQ(fourActsLike(0), "M 09:05 0");
    EXPECT_EQ(fourActsLike(4), "M 09:04 1");
    EXPECT_TRUE(page->controlActions().empty());

    page->doChange("XAxisUsage", -49);
    page->doChange("ScrollUsage", 0);
    EXPECT_EQ(report(1, 0x30, 5), "M 01:31 -5");
    EXPECT_EQ(report(1, 0x38, 1), "");
    page->doChange("XAxisUsage", 48);
    page->doChange("Custom", true);
    MouseAccelerationCurve curve = MouseAccelerationCurve::withStandardScaleIndex(0);
    curve.scalePointsBy({1, 2});
    page->doChangeAccelerationCurveTo(curve);
    EXPECT_EQ(report(1, 0x30, 100), "M 01:30 100, M 01:30 100");

    QVariantMap stored = page->dictRepresentation();
    stored.insert("Unknown", 1);
    EXPECT_EQ(ElementCollection::collectionWithDictionary(stored)->dictRepresentation(), stored);

    page->doDisable();
    EXPECT_EQ(report(1, 0x30, 7), "M 01:30 7");
    page->doEnable();
    EXPECT_EQ(report(1, 0x30, 8), "M 01:30 16");
    root->doRemoveChildren({page});
    EXPECT_EQ(report(1, 0x30, 9), "M 01:30 9");
}

TEST_F(VirtualDevicesTest, BlocksLetGoOfTheirButtonsAndFollowCopiesOfTheirDevice)
{
    const QVariantMap stick = deviceDictionary("VirtualJoystick", "J", 0x100);
    const auto record = VirtualDevice::virtualDeviceWithDictionary(stick)->deviceAttributes();
    TestDocument document;
    const QVariantMap identity{{HIDElementAttributesKey, control(9, 1, record).dictRepresentation(true)}};
    const QVariantList programming{
        stick, document.page({{"key", "TestSource"}, {"fire", "VirtualButton", identity}}, {"key>fire"})};
    start(programming);
    const auto page = document.block("fire").page();
    EXPECT_EQ(page->exportDependencies().virtualDevices.size(), 1u);

    document.send("key", 1);
    page->doDisable();
    EXPECT_EQ(events(), "J appears, J 01:30 128, J 01:31 128, J 09:01 1, J 09:01 0");
    page->doEnable();
    document.send("key", 0);
    document.send("key", 1);
    document.block("fire").doChange("VirtualSourceType", VirtualSourceElement::VirtualSource);
    EXPECT_EQ(events(), "J 09:01 1, J 09:01 0");

    const auto copies = RootGroup::pastedChildrenFromArray(programming, false);
    const auto copiedBlock =
        as<ElementPage>(copies.at(1))->allDescendantsOfKind<VirtualSourceElement>().at(0);
    EXPECT_EQ(copiedBlock->deviceAttributes()->serialNumber(),
              as<VirtualDevice>(copies.at(0))->serialNumber());
    EXPECT_EQ(events(), "");
}

/// As after one wrong character in the document.
TEST_F(VirtualDevicesTest, AStickWithoutItsNumberAndItsDeviceIsReadAsAnyOther)
{
    const auto record =
        VirtualDevice::virtualDeviceWithDictionary(deviceDictionary("VirtualJoystick", "J", 0x100))
            ->deviceAttributes();
    const QVariantMap stick{{"Type", "VirtualAxis"},
                            {"Identifier", "x1792"},
                            {HIDElementAttributesKey, control(1, 0x30, record).dictRepresentation(true)}};
    start({QVariantMap{{"Type", "Page"}, {"Enabled", 0}, {"Elements", QVariantList{stick}}}});
    EXPECT_EQ(root->allDescendantsOfKind<VirtualSourceElement>().size(), 1U);
}

} // namespace

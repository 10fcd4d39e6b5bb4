#include "Peribus/Peribus.h"

#include "Support/HIDModels.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

constexpr quint32 otherPort = 0x0120'0000;

/// The manager with a diary of what it announces.
class PeribusTest : public testing::Test
{
protected:
    ~PeribusTest() override
    {
        testMachine().settle();
        Peribus::allowedDevices = Peribus::disallowedDevices = {};
        Peribus::virtualManufacturer.clear();
    }

    void start()
    {
        observe(PeribusWillAddDeviceNotification, "will add");
        observe(PeribusDidAddDeviceNotification, "did add");
        observe(PeribusWillRemoveDeviceNotification, "will remove");
        observe(PeribusDidRemoveDeviceNotification, "did remove");
        observe(HIDDeviceChangedNotification, "changed");
        Peribus::sharedManager();
        testMachine().settle();
    }

    void observe(const NotificationName &name, const char *title)
    {
        observations_.observe(name, [this, title](const Notification &notification) {
            const QVariant info = notification.info.value(PeribusDeviceKey);
            const auto device = info.isValid() ? info.value<std::shared_ptr<VXHIDDevice>>().get()
                                               : as<VXHIDDevice>(notification.sender);
            const bool isStartup = notification.info.value(PeribusStartupDeviceKey).toBool();
            diary_.push_back(QString("%1 %2 %3%4")
                                 .arg(title, device->product())
                                 .arg(device->index())
                                 .arg(isStartup ? " at start" : "")
                                 .toStdString());
        });
    }

    std::vector<std::string> diary() { return std::exchange(diary_, {}); }

    void attach(SimulatedHID &model, quint32 port = SimulatedHID::firstPort)
    {
        model.attach(port);
        testMachine().settle();
    }
    void detach(SimulatedHID &model)
    {
        model.detach();
        testMachine().settle();
    }

    static const Peribus::Devices &devices() { return Peribus::sharedManager().devices(); }

    Observations observations_;
    std::vector<std::string> diary_;
};

} // namespace

TEST_F(PeribusTest, TellsDevicesOfTheStartFromLaterOnes)
{
    SimulatedHID keyboard(testMachine(), HIDModels::keyboard());
    SimulatedHID pad(testMachine(), HIDModels::pad());
    SimulatedHID mouse(testMachine(), HIDModels::mouse());
    keyboard.attach();
    pad.attach(otherPort);
    start();
    EXPECT_THAT(diary(), ElementsAre("will add Keyboard 0 at start", "will add Pad 0 at start",
                                     "did add Keyboard 0 at start", "did add Pad 0 at start"));
    attach(mouse);
    EXPECT_THAT(diary(), ElementsAre("will add Mouse 0", "did add Mouse 0"));
    EXPECT_EQ(Peribus::sharedManager().mouses().size(), 1u);
}

TEST_F(PeribusTest, TheFirstDeviceOfAnEmptyMachineIsALaterOne)
{
    start();
    SimulatedHID pad(testMachine(), HIDModels::pad());
    attach(pad);
    EXPECT_THAT(diary(), ElementsAre("will add Pad 0", "did add Pad 0"));
}

TEST_F(PeribusTest, APadIsUnpluggedInTheMiddleOfAPressAndComesBackElsewhere)
{
    start();
    SimulatedHID pad(testMachine(), HIDModels::pad());
    std::vector<std::pair<quint32, qint32>> presses;
    const auto use = [&](VXHIDDevice &device) {
        device.setEventCallback([&](VXHIDDevice &sender) {
            for (HIDValueEvent event; sender.getEvent(event);)
                presses.emplace_back(sender.elementWithCookie(event.cookie)->usage(), event.integer);
        });
        device.enableElementsOfType(HIDElementType::Button);
        device.start();
    };

    attach(pad);
    const std::shared_ptr<VXHIDDevice> first = devices().front();
    use(*first);
    pad.set(9, 3, 1);
    detach(pad);
    EXPECT_THAT(presses, ElementsAre(std::pair(3u, 1)));
    EXPECT_THAT(devices(), IsEmpty());

    attach(pad, otherPort);
    const std::shared_ptr<VXHIDDevice> second = devices().front();
    EXPECT_TRUE(second->matches(*first, HIDDevice::Kind | HIDDevice::Index));
    EXPECT_EQ(second->locationID(), otherPort);
    use(*second);
    pad.set(9, 3, 0);
    pad.set(9, 1, 1);
    testMachine().settle();
    EXPECT_THAT(presses, ElementsAre(std::pair(3u, 1), std::pair(1u, 1)));
    EXPECT_THAT(diary(), ElementsAre("will add Pad 0", "did add Pad 0", "will remove Pad 0",
                                     "did remove Pad 0", "will add Pad 0", "did add Pad 0"));
}

TEST_F(PeribusTest, NumbersIdenticalDevicesInTheOrderOfTheirPorts)
{
    start();
    SimulatedHID pads[] = {{testMachine(), HIDModels::pad()},
                           {testMachine(), HIDModels::pad()},
                           {testMachine(), HIDModels::pad()}};
    attach(pads[0], 0x100000);
    attach(pads[1], 0x200000);
    diary();
    attach(pads[2], 0x300000);
    EXPECT_THAT(diary(), ElementsAre("will add Pad 3", "did add Pad 3"));
    const auto numbers = [] {
        std::map<quint32, quint32> byPort;
        for (const auto &device : devices()) {
            EXPECT_EQ(device->attributes()->index(), device->index());
            byPort[device->locationID() >> 20] = device->index();
        }
        return byPort;
    };
    using testing::Pair;
    EXPECT_THAT(numbers(), ElementsAre(Pair(1, 1), Pair(2, 2), Pair(3, 3)));

    detach(pads[1]);
    EXPECT_THAT(diary(), ElementsAre("will remove Pad 2", "changed Pad 2", "did remove Pad 2"));
    EXPECT_THAT(numbers(), ElementsAre(Pair(1, 1), Pair(3, 2)));
    detach(pads[0]);
    EXPECT_THAT(numbers(), ElementsAre(Pair(3, 0)));
    diary();
    attach(pads[0], 0x100000);
    EXPECT_THAT(diary(), ElementsAre("changed Pad 2", "will add Pad 1", "did add Pad 1"));
    EXPECT_THAT(numbers(), ElementsAre(Pair(1, 1), Pair(3, 2)));
    attach(pads[1], 0x200000);
    EXPECT_THAT(numbers(), ElementsAre(Pair(1, 1), Pair(2, 2), Pair(3, 3)));
}

TEST_F(PeribusTest, OwnVirtualDevicesAreNobodysTwins)
{
    start();
    SimulatedHID virtualPad(testMachine(), HIDModels::pad());
    SimulatedHID pad(testMachine(), HIDModels::pad());
    Peribus::virtualManufacturer = HIDModels::pad().manufacturer;
    attach(virtualPad);
    attach(pad, otherPort);
    EXPECT_THAT(diary(), ElementsAre("will add Pad 0", "did add Pad 0", "will add Pad 0", "did add Pad 0"));
}

TEST_F(PeribusTest, ADeviceThatLeavesAtOnceIsAddedAndRemoved)
{
    start();
    SimulatedHID pad(testMachine(), HIDModels::pad());
    pad.attach();
    pad.detach();
    testMachine().settle();
    EXPECT_THAT(diary(),
                ElementsAre("will add Pad 0", "did add Pad 0", "will remove Pad 0", "did remove Pad 0"));
    EXPECT_THAT(Peribus::sharedManager().locations(), IsEmpty());
}

TEST_F(PeribusTest, OneUnitIsOneLocation)
{
    start();
    HIDModel nameless = HIDModels::pad();
    nameless.transport = "Bluetooth";
    SimulatedHID keyboard(testMachine(), HIDModels::keyboard());
    SimulatedHID pads[] = {
        {testMachine(), HIDModels::pad()}, {testMachine(), HIDModels::pad()}, {testMachine(), nameless}};
    attach(pads[0], 0x1110'0000);
    attach(pads[1], 0x1120'0000);
    attach(pads[2], 0x1130'0000);
    attach(keyboard, 0x1110'0000);
    const Peribus::Locations &locations = Peribus::sharedManager().locations();
    ASSERT_EQ(locations.size(), 2u);
    EXPECT_EQ(locations[0]->numberOfDevices(), 3u)
        << "two pads on one hub, and what shares the first one's port";
    EXPECT_EQ(locations[1]->numberOfDevices(), 1u) << "no USB device says that this one belongs to them";
    EXPECT_EQ(locations[0]->elements().size(),
              devices()[0]->elements().size() * 2 + devices()[3]->elements().size());
    EXPECT_EQ(locations[0]->buttons().size(), 24u);
    detach(pads[2]);
    EXPECT_EQ(locations.size(), 1u);

    const std::pair<quint32, quint32> hubs[] = {{0x143, 0x140}, {0x140, 0x100}, {0x1A, 0x10}, {0, 0}};
    for (const auto &[location, hub] : hubs)
        EXPECT_EQ(Peribus::stripPortNumberFromLocationID(location), hub);
}

TEST_F(PeribusTest, UsesOnlyWantedDevices)
{
    start();
    const auto isUsed = [&](const HIDModel &model) {
        SimulatedHID device(testMachine(), model);
        attach(device);
        const bool isThere = !devices().empty();
        detach(device);
        return isThere;
    };
    const auto withNumbers = [](HIDModel model, quint16 vendorID, quint16 productID, quint16 version = 1) {
        model.vendorID = vendorID;
        model.productID = productID;
        model.version = version;
        return model;
    };
    EXPECT_TRUE(isUsed(withNumbers(HIDModels::keyboard(), 0x03F0, 0x140C)));
    EXPECT_FALSE(isUsed(withNumbers(HIDModels::mouse(), 0x03F0, 0x140C)));
    EXPECT_TRUE(isUsed(withNumbers(HIDModels::joystick(), 0x046D, 0xC626)));
    EXPECT_FALSE(isUsed(withNumbers(HIDModels::joystick(), 0x046D, 0xC626, 0x0420)));

    Peribus::allowedDevices = {{{HIDDeviceUsagePageKey, 1}, {HIDDeviceUsageKey, 6}},
                               {{HIDDeviceVendorIDKey, 1523}}};
    Peribus::disallowedDevices = {{{HIDDeviceVendorIDKey, 1523}, {HIDDeviceProductIDKey, 7}}};
    EXPECT_TRUE(isUsed(HIDModels::keyboard()));
    EXPECT_FALSE(isUsed(HIDModels::mouse()));
    EXPECT_TRUE(isUsed(withNumbers(HIDModels::mouse(), 1523, 6)));
    EXPECT_FALSE(isUsed(withNumbers(HIDModels::mouse(), 1523, 7)));

    Peribus::disallowedDevices = {{{HIDDeviceVendorIDKey, 1523}}};
    SimulatedHID pad(testMachine(), HIDModels::truePad());
    attach(pad);
    EXPECT_THAT(pad.written(), IsEmpty()) << "what is not used is not even opened";
}

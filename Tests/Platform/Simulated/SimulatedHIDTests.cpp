#include "Support/HIDModels.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

constexpr quint32 genericDesktop = 1;
constexpr quint32 keys = 7;
constexpr quint32 axisX = 0x30;
constexpr quint32 axisY = 0x31;

std::string hexOf(const QByteArray &bytes) { return bytes.toHex(' ').toStdString(); }

class SimulatedHIDTest : public testing::Test
{
protected:
    using Device = std::shared_ptr<HIDInterface>;
    using Changes = std::vector<std::pair<quint32, qint32>>;

    ~SimulatedHIDTest() override { system_.stopWatching(); }

    void watch()
    {
        system_.watch([this](const Device &device) { attached_.push_back(device); },
                      [this](const Device &device) { removed_.push_back(device); });
    }

    /// The device, open, with a queue for all its elements.
    std::unique_ptr<HIDQueue> use(SimulatedHID &model, int depth = 500)
    {
        watch();
        model.attach();
        testMachine().settle();
        EXPECT_EQ(opened(device()), resultSuccess);
        auto queue = device().makeQueue(depth);
        for (const HIDElementInfo &element : device().elements())
            queue->addElement(element.cookie);
        return queue;
    }

    HIDInterface &device() { return *attached_.back(); }
    static ResultCode opened(HIDInterface &device)
    {
        ResultCode answer = resultError;
        device.open([&](ResultCode result) { answer = result; });
        testMachine().settle();
        return answer;
    }

    static Changes drain(HIDQueue &queue)
    {
        Changes changes;
        for (HIDValue value; queue.takeNext(value);)
            changes.emplace_back(value.cookie, value.integer);
        return changes;
    }

    HIDSystem &system_ = testMachine().hid();
    std::vector<Device> attached_;
    std::vector<Device> removed_;
};

} // namespace

TEST_F(SimulatedHIDTest, ReportsEachDeviceOnceAndOnTheMainLoop)
{
    SimulatedHID mouse(testMachine(), HIDModels::mouse());
    SimulatedHID pad(testMachine(), HIDModels::pad());
    mouse.attach();
    watch();
    EXPECT_THAT(attached_, IsEmpty());
    pad.attach();
    testMachine().settle();
    ASSERT_EQ(attached_.size(), 2);
    EXPECT_EQ(attached_[0]->property("Product"), "Mouse");
    EXPECT_EQ(attached_[1]->property("PrimaryUsage"), 5);

    mouse.detach();
    EXPECT_THAT(removed_, IsEmpty());
    testMachine().settle();
    EXPECT_THAT(removed_, ElementsAre(attached_[0]));
    EXPECT_EQ(opened(*attached_[0]), resultNoDevice);

    mouse.attach(0x0220'0000);
    system_.stopWatching();
    testMachine().settle();
    EXPECT_EQ(attached_.size(), 2) << "what was on its way when the watch ended must not come";
    watch();
    testMachine().settle();
    ASSERT_EQ(attached_.size(), 4);
    EXPECT_EQ(attached_[3]->property("LocationID"), 0x0220'0000);
}

TEST_F(SimulatedHIDTest, QueuesTheChangesOfTheElementsThatWereAdded)
{
    SimulatedHID keyboard(testMachine(), HIDModels::keyboard());
    const auto queue = use(keyboard);
    int calls = 0;
    queue->setHandler([&] { ++calls; });
    keyboard.set(keys, 4, 1);
    testMachine().settle();
    EXPECT_THAT(drain(*queue), IsEmpty()) << "queues are made stopped";

    queue->start();
    queue->removeElement(14); // usage 5
    keyboard.set(keys, 0xE1, 1);
    keyboard.set(keys, 5, 1);
    keyboard.set(keys, 4, 0);
    EXPECT_EQ(calls, 0);
    testMachine().settle();
    EXPECT_EQ(calls, 2);
    EXPECT_THAT(drain(*queue), ElementsAre(std::pair(3, 1), std::pair(13, 0)));
}

TEST_F(SimulatedHIDTest, KeepsTheNewestValuesWhenNobodyTakesThem)
{
    SimulatedHID mouse(testMachine(), HIDModels::mouse());
    const auto queue = use(mouse, 4);
    queue->start();
    mouse.set(genericDesktop, axisX, 1);
    mouse.set(genericDesktop, axisY, 2);
    testMachine().settle();
    EXPECT_THAT(drain(*queue),
                ElementsAre(std::pair(10, 0), std::pair(8, 0), std::pair(9, 2), std::pair(10, 0)));
}

TEST_F(SimulatedHIDTest, AHandlerMayEndItsQueueAndReadTheDevice)
{
    SimulatedHID joystick(testMachine(), HIDModels::joystick());
    auto ended = use(joystick);
    const auto other = device().makeQueue(500);
    other->addElement(2);
    ended->start();
    other->start();
    HIDValue x{2};
    ended->setHandler([&] {
        ended.reset();
        device().getValue(x);
    });
    joystick.set(genericDesktop, axisX, -100);
    joystick.set(genericDesktop, axisX, 100);
    testMachine().settle();
    EXPECT_EQ(x.integer, -100);
    EXPECT_THAT(drain(*other), ElementsAre(std::pair(2, -100), std::pair(2, 100)));
}

TEST_F(SimulatedHIDTest, AsksForTheAxesThatWereNeverReported)
{
    SimulatedHID pad(testMachine(), HIDModels::pad());
    pad.sendReport(QByteArray::fromHex("80 81 82 83 0F 00"));
    const auto queue = use(pad);
    queue->start();
    HIDValue y{5};
    EXPECT_EQ(device().getValue(y), resultSuccess);
    EXPECT_EQ(y.integer, 0) << "nobody waits for the answer";
    testMachine().settle();
    EXPECT_EQ(device().getValue(y), resultSuccess);
    EXPECT_EQ(y.integer, 0x81);
    HIDValue first;
    EXPECT_TRUE(queue->takeNext(first) && first.isInitial);
}

TEST_F(SimulatedHIDTest, RecordsWhatIsWrittenToTheDevice)
{
    SimulatedHID keypad(testMachine(), HIDModels::keypad());
    keypad.setFeatureReport(QByteArray::fromHex("03 11 22"));
    use(keypad);
    EXPECT_EQ(device().setValue({577, 0x33}), resultSuccess);
    testMachine().advance(2);
    EXPECT_EQ(device().setValue({576, 0x44}), resultSuccess);
    EXPECT_EQ(device().setValue({3, 1}), resultUnsupported) << "an input";
    EXPECT_EQ(device().setValue({1, 1}), resultBadArgument) << "a collection";
    EXPECT_EQ(device().setValue({5000, 1}), resultBadArgument);

    ASSERT_EQ(keypad.written().size(), 2);
    EXPECT_EQ(hexOf(keypad.written()[0].report), "03 11 33") << "neighbours keep what the device has";
    EXPECT_EQ(hexOf(keypad.written()[1].report), "03 44 33");
    EXPECT_EQ(keypad.written()[1].time - keypad.written()[0].time, 2);
    HIDValue setting{576};
    EXPECT_EQ(device().getValue(setting), resultSuccess);
    EXPECT_EQ(setting.integer, 0x44);
}

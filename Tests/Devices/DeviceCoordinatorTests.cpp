#include "Support/Sources.h"

#include "Devices/Controls/HIDElementValue.h"
#include "Devices/DeviceProgramming.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Peribus/Peribus.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

/// Writes down what it hears, and then does what the test says.
class Listener : public HIDEventHandler
{
public:
    Listener(QStringList &heard, const QString &name, std::function<void(const HIDValueEvent &)> then = {})
        : heard_(heard), name_(name), then_(std::move(then))
    {
    }

    void handleEvent(const HIDValueEvent &event, VXHIDElement *element) override
    {
        EXPECT_EQ(element->cookie(), event.cookie);
        heard_ << QString("%1 %2").arg(name_).arg(event.integer);
        if (then_)
            then_(event);
    }

    HIDRegistration registration;

private:
    QStringList &heard_;
    const QString name_;
    const std::function<void(const HIDValueEvent &)> then_;
};

class DeviceCoordinatorTest : public testing::Test
{
protected:
    std::shared_ptr<Listener> listener(const QString &name,
                                       std::function<void(const HIDValueEvent &)> then = {})
    {
        return std::make_shared<Listener>(heard_, name, std::move(then));
    }
    QStringList heard() { return std::exchange(heard_, {}); }
    quint64 passes() const { return programming_.passes; }

    void press(int value)
    {
        model_.set(9, 1, value);
        testMachine().settle();
    }

    struct CountingProgramming : DeviceProgramming {
        CountingProgramming() { current = this; }
        ~CountingProgramming() override { current = nullptr; }
        void eventWasHandled() override { ++passes; }
        quint64 passes = 0;
    } programming_;
    SimulatedHID model_{testMachine(), HIDModels::pad()};
    const std::shared_ptr<HIDActivitySource> source_ = Sources::attach(model_);
    const std::shared_ptr<DeviceCoordinator> coordinator_ = source_->coordinator();
    const quint32 button_ = Sources::cookieOf(*source_, 9, 1);

private:
    QStringList heard_;
};

TEST_F(DeviceCoordinatorTest, HandsEachEventToAllWhoAskedAndRunsAPass)
{
    const auto all = listener("all"), device = listener("device"), second = listener("second"),
               first = listener("first");
    const auto ofAll = DeviceCoordinator::addHIDNotification(all);
    const auto ofDevice = coordinator_->addDeviceNotification(device);
    const auto ofFirst = coordinator_->addElementNotification(first, button_);
    auto ofSecond = coordinator_->addElementNotification(second, button_);
    auto again = coordinator_->addElementNotification(second, button_);

    const quint64 before = passes();
    press(1);
    EXPECT_THAT(heard(), ElementsAre("first 1", "second 1", "device 1", "all 1"));
    EXPECT_EQ(passes(), before + 1);

    ofSecond.reset();
    press(0);
    EXPECT_THAT(heard(), ElementsAre("first 0", "second 0", "device 0", "all 0"));
    again.reset();
    press(1);
    EXPECT_THAT(heard(), ElementsAre("first 1", "device 1", "all 1"));
    EXPECT_EQ(passes(), before + 3);
}

TEST_F(DeviceCoordinatorTest, LetsHandlersComeAndGoDuringAnEvent)
{
    const auto late = listener("late"), kept = listener("kept");
    auto dropped = listener("dropped");
    const auto first = listener("first", [&](const HIDValueEvent &) {
        kept->registration.reset();
        dropped.reset();
        late->registration = coordinator_->addElementNotification(late, button_);
    });
    for (const auto &each : {first, kept, dropped})
        each->registration = coordinator_->addElementNotification(each, button_);
    press(1);
    EXPECT_THAT(heard(), ElementsAre("first 1", "kept 1"));
    press(0);
    EXPECT_THAT(heard(), ElementsAre("first 0", "late 0"));
}

/// A dialog that a handler opens runs the loop, and the device goes on meanwhile.
TEST_F(DeviceCoordinatorTest, KeepsTheOrderOfEventsWhenAHandlerRunsTheLoop)
{
    const auto first = listener("first", [&](const HIDValueEvent &event) {
        if (event.integer)
            press(0);
    });
    const auto second = listener("second");
    first->registration = coordinator_->addElementNotification(first, button_);
    second->registration = coordinator_->addElementNotification(second, button_);
    press(1);
    EXPECT_THAT(heard(), ElementsAre("first 1", "second 1", "first 0", "second 0"));
}

/// Whoever still has the coordinator of before must not silence the device.
TEST_F(DeviceCoordinatorTest, LeavesTheDeviceToItsSuccessor)
{
    const auto old = listener("old"), present = listener("new");
    old->registration = coordinator_->addElementNotification(old, button_);
    SourceController::sharedSourceController().disable();
    SourceController::sharedSourceController().enable();
    testMachine().settle();

    const auto successor = SourceController::sharedSourceController().allSources().front()->coordinator();
    ASSERT_NE(successor, coordinator_);
    present->registration = successor->addElementNotification(present, button_);
    old->registration.reset();
    EXPECT_FALSE(coordinator_->addElementNotification(old, button_));
    EXPECT_FALSE(coordinator_->addDeviceNotification(old));
    press(1);
    EXPECT_THAT(heard(), ElementsAre("new 1"));
}

TEST_F(DeviceCoordinatorTest, RefusesWhatCannotBeHeard)
{
    const auto handler = listener("handler");
    EXPECT_FALSE(coordinator_->addElementNotification(handler, 0));
    EXPECT_FALSE(coordinator_->addElementNotification(handler, 4001));
    EXPECT_FALSE(coordinator_->addElementNotification(nullptr, button_));

    SimulatedHID taken(testMachine(), HIDModels::joystick());
    taken.openResult = resultExclusiveAccess;
    const auto source = Sources::attach(taken);
    EXPECT_TRUE(source->active());
    EXPECT_FALSE(source->device()->isRunning());
    EXPECT_FALSE(source->coordinator()->addElementNotification(handler, 1));
}

TEST_F(DeviceCoordinatorTest, FindsTheControlThatARecordMeans)
{
    HIDElementFields fields = source_->device()->elementWithCookie(button_)->fields();
    EXPECT_EQ(coordinator_->findElementWithElement(HIDElementAttributes(fields))->cookie(), button_);
    fields.cookie = 77;
    EXPECT_EQ(coordinator_->findElementWithElement(HIDElementAttributes(fields))->cookie(), button_)
        << "another release may number its controls otherwise";
    fields.usage = 99;
    EXPECT_EQ(coordinator_->findElementWithElement(HIDElementAttributes(fields)), nullptr);
    fields.usage = 0;
    fields.cookie = button_;
    EXPECT_EQ(coordinator_->findElementWithElement(HIDElementAttributes(fields))->cookie(), button_);
}

/// With inputs of a signed byte each, which have the usages and cookies from 2 to 21.
HIDModel plainDevice(quint16 vendorID, quint16 productID)
{
    return {vendorID, productID, "Testwerk", "Plain",
            QByteArray::fromHex("05 0C 09 01 A1 01  19 02 29 15 15 81 25 7F 75 08 95 14 81 02  C0")};
}

TEST_F(DeviceCoordinatorTest, TellsTheHalvesOfADeviceApart)
{
    Peribus::createElements = false; // and its type is known, so nobody else asks for its controls
    SimulatedHID model(testMachine(), plainDevice(0x0925, 0x1234));
    Sources::attach(model);
    model.detach();
    const auto source = Sources::attach(model);
    const auto valueWithID = [&](int typeID) {
        const auto value = HIDElementValue::hidElementValueWithElement(
            ElementType::elementTypeWithDictionary({{"TypeID", typeID},
                                                    {HIDElementCookieKey, 5},
                                                    {HIDElementTypeKey, 1},
                                                    {HIDElementUsagePageKey, 0x0C},
                                                    {HIDElementUsageKey, 5}}),
            source);
        EXPECT_TRUE(value->startEvents());
        return value;
    };
    const auto left = valueWithID(-1999), right = valueWithID(-2000), both = valueWithID(-3000);
    const auto valuesAfter = [&](int half, int value) {
        model.set(0x0C, 3, half);
        model.set(0x0C, 5, value);
        testMachine().settle();
        return std::vector{left->currentValue(), right->currentValue(), both->currentValue()};
    };
    EXPECT_THAT(valuesAfter(0, 1), ElementsAre(1, 0, 1));
    EXPECT_THAT(valuesAfter(-1, 2), ElementsAre(1, 2, 2));
    EXPECT_THAT(valuesAfter(5, 3), ElementsAre(1, 3, 3));
    EXPECT_THAT(valuesAfter(0, 4), ElementsAre(4, 3, 4));
    EXPECT_FALSE(source->coordinator()->addElementNotification(listener("none"), 22));
}

TEST_F(DeviceCoordinatorTest, LearnsAPadAnewAlsoWhereOnlyKnownControlsAreAskedFor)
{
    Peribus::createElements = false;
    KnownDevicesController &known = KnownDevicesController::sharedController();
    SimulatedHID ofNoModel(testMachine(), HIDModels::truePad(1074)), pad(testMachine(), HIDModels::truePad());
    QVariantMap before = DeviceType::withDevice(*Sources::attach(ofNoModel)->device())->dictRepresentation();
    before.insert(HIDDeviceProductIDKey, 1029);
    known.useDeviceType(DeviceType::withDictionary(before, 450));
    const auto source = Sources::attach(pad, 0x0120'0000);
    EXPECT_TRUE(known.deviceTypeForDevice(*source->device())->elementTypeForUsagePage(9, 24, false));
}

} // namespace

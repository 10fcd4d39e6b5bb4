#include "Devices/Controls/HIDDeviceValue.h"
#include "Devices/Controls/HIDGroupElementValue.h"
#include "Platform/Log.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

class LiveValueTest : public testing::Test, protected ActivitySourceValueDelegate
{
protected:
    void activitySourceValueDidChange(ActivitySourceValue &, qint64, qint64 to) override
    {
        changes_.push_back(to);
    }
    std::vector<qint64> changes() { return std::exchange(changes_, {}); }

    template <class Value>
    std::shared_ptr<Value> following(std::shared_ptr<Value> value)
    {
        value->setDelegate(this);
        EXPECT_TRUE(value->startEvents());
        return value;
    }

    /// What the value makes of events with these numbers.
    std::vector<qint64> changesBy(const std::shared_ptr<HIDElementValue> &value, std::vector<qint32> numbers)
    {
        value->setDelegate(this);
        for (const qint32 number : numbers) {
            HIDValueEvent event;
            event.integer = number;
            value->handleEvent(event, nullptr);
        }
        return changes();
    }

    static void set(SimulatedHID &model, quint32 page, quint32 usage, qint32 value)
    {
        model.set(page, usage, value);
        testMachine().settle();
    }

private:
    std::vector<qint64> changes_;
};

TEST_F(LiveValueTest, FollowsAControlAndDropsRepeats)
{
    SimulatedHID padModel(testMachine(), HIDModels::pad());
    SimulatedHID mouseModel(testMachine(), HIDModels::mouse());
    const auto pad = Sources::attach(padModel), mouse = Sources::attach(mouseModel);
    set(padModel, 1, 0x30, 200);

    const auto x = HIDElementValue::hidElementValueWithElement(Sources::elementTypeOf(*pad, 1, 0x30), pad);
    EXPECT_EQ(x->currentValue(), 200) << "asked of the device";
    EXPECT_EQ(x->maxValue(), 255);
    following(x);
    for (const int value : {200, 7, 7, 8})
        set(padModel, 1, 0x30, value);
    EXPECT_THAT(changes(), ElementsAre(7, 8));
    EXPECT_EQ(x->currentValue(), 8);

    const auto moves = following(
        HIDElementValue::hidElementValueWithElement(Sources::elementTypeOf(*mouse, 1, 0x30), mouse));
    for (const int value : {3, 3, -1})
        set(mouseModel, 1, 0x30, value);
    EXPECT_THAT(changes(), ElementsAre(3, 3, -1)) << "the mouse moved each time";

    moves->stopEvents();
    set(mouseModel, 1, 0x30, 5);
    EXPECT_THAT(changes(), IsEmpty());
}

TEST_F(LiveValueTest, DecodesValuesThatAreCutOutOfAnElement)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    const auto source = Sources::attach(model);

    const auto dial = std::make_shared<OffsetIntValueElementType>();
    dial->setProperties({{HIDElementMaxKey, 255}, {HIDElementRelativeKey, true}});
    dial->intSize = 8;
    dial->offset = 24; // the last byte of a number
    dial->elementTypeBehavior = "ScrollDial";
    const auto dialValue = HIDElementValue::hidElementValueWithElement(dial, source);
    EXPECT_THAT(changesBy(dialValue, {250, 2, 250, 122}), ElementsAre(0, 8, -8, -128));
    EXPECT_EQ(dialValue->minValue(), -127);
    EXPECT_EQ(dialValue->maxValue(), 127);

    const auto key = std::make_shared<ArrayValueElementType>();
    key->arrayElementSize = 8;
    key->requisiteValue = 4;
    const auto keyValue = HIDElementValue::hidElementValueWithElement(key, source);
    EXPECT_THAT(changesBy(keyValue, {0x0500, 0x0405, 0x0504, 0}), ElementsAre(1, 0));

    LogCapture log;
    key->requisiteValue = 0;
    const auto plainValue = HIDElementValue::hidElementValueWithElement(key, source);
    EXPECT_EQ(log.messages().size(), 1);
    EXPECT_THAT(changesBy(plainValue, {0x0405}), ElementsAre(0x0405));
}

TEST_F(LiveValueTest, TakesAGroupOfControlsForOne)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    const auto source = Sources::attach(model);
    const auto group = std::make_shared<HIDGroupElementValue>(source);
    group->useOnElementTypes({Sources::elementTypeOf(*source, 9, 1), Sources::elementTypeOf(*source, 9, 2)},
                             {Sources::elementTypeOf(*source, 9, 3)});
    group->setRequireAllValues(true);
    following(group);
    for (const auto &[button, value] :
         {std::pair(1, 1), std::pair(2, 1), std::pair(3, 1), std::pair(3, 0), std::pair(1, 0)})
        set(model, 9, quint32(button), value);
    EXPECT_THAT(changes(), ElementsAre(0, 1, 0, 1, 0));
    group->setRequireAllValues(false);
    set(model, 9, 3, 1);
    EXPECT_THAT(changes(), ElementsAre(1)) << "button 2 is still pressed";
}

TEST_F(LiveValueTest, TellsOfAnythingThatHappensOnADevice)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    const auto source = Sources::attach(model);
    const auto device = following(std::make_shared<HIDDeviceValue>(source));
    const struct {
        quint32 page, usage;
        int value;
        size_t signs;
    } steps[] = {{9, 1, 1, 1}, {9, 1, 0, 1}, {1, 0x30, 25, 0}, {1, 0x30, 26, 1}, {1, 0x30, 40, 0}};
    for (const auto &step : steps) {
        set(model, step.page, step.usage, step.value);
        EXPECT_EQ(changes().size(), step.signs) << step.usage << " at " << step.value;
    }
}

} // namespace

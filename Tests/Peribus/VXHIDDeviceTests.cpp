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

class VXHIDDeviceTest : public testing::Test
{
protected:
    using Device = std::shared_ptr<VXHIDDevice>;

    ~VXHIDDeviceTest() override
    {
        testMachine().hid().stopWatching();
        Peribus::createElements = true;
    }

    static Device attach(SimulatedHID &model)
    {
        Device device;
        testMachine().hid().watch([&](const auto &hid) { device = VXHIDDevice::deviceWithInterface(hid); },
                                  {});
        model.attach();
        testMachine().settle();
        device->open([] {});
        testMachine().settle();
        return device;
    }

    static quint32 cookieOf(VXHIDDevice &device, quint32 usagePage, quint32 usage)
    {
        const auto found =
            device.elementsWithCriteria({{HIDElementUsagePageKey, usagePage}, {HIDElementUsageKey, usage}});
        return found.empty() ? 0 : found.front()->cookie();
    }
};

} // namespace

TEST_F(VXHIDDeviceTest, TellsWhatItIs)
{
    SimulatedHID model(testMachine(), HIDModels::keypad());
    const Device keypad = attach(model);
    EXPECT_EQ(keypad->availability(), VXHIDDevice::Open);
    EXPECT_EQ(keypad->descriptorString(), "1523:1029:12:1");
    EXPECT_EQ(keypad->serialNumber(), "K-17");
    EXPECT_TRUE(keypad->isUSBDevice());
    EXPECT_TRUE(keypad->isConsumerControl());
    EXPECT_TRUE(keypad->hasUsage(0xFF00, 1)) << "not only the primary usage counts";
    EXPECT_FALSE(keypad->isKeyboard());
    EXPECT_FALSE(keypad->attributes()->hasUsage(0xFF00, 1));

    model.detach();
    model.openResult = resultExclusiveAccess;
    EXPECT_EQ(attach(model)->availability(), VXHIDDevice::HeldByAnother);
}

TEST_F(VXHIDDeviceTest, FindsElements)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    const Device pad = attach(model);
    Peribus::createElements = false;
    pad->buildDevice();
    EXPECT_EQ(pad->maxCookie(), 0u);
    EXPECT_THAT(pad->attributes()->elementAttributes(), IsEmpty());

    EXPECT_EQ(pad->buttons().size(), 12u);
    EXPECT_EQ(pad->axes().size(), 4u);
    EXPECT_EQ(pad->hats().size(), 1u);
    EXPECT_EQ(pad->countElementsOfTypeMask(HIDElement::Outputs), 2u);
    EXPECT_EQ(pad->countElementsOfTypeMask(HIDElement::AllTypes), pad->elements().size());
    EXPECT_EQ(pad->maxCookie(), pad->elements().back()->cookie());
    EXPECT_EQ(pad->attributes()->elementAttributes().size(), pad->elements().size());
    EXPECT_THAT(pad->elementsWithCriteria({{HIDElementUsageKey, "X"}}), IsEmpty());

    VXHIDElement *third = pad->elementWithCookie(cookieOf(*pad, 9, 3));
    ASSERT_TRUE(third);
    EXPECT_EQ(third->name(), "Button 3");
    EXPECT_EQ(third->device(), pad);
    EXPECT_TRUE(third->attributes()->device()->isSameKindAs(*pad));
    EXPECT_THAT(pad->elementsMatching(*third->attributes(), HIDElement::UsagePage | HIDElement::Usage),
                ElementsAre(third->shared_from_this()));
    EXPECT_FALSE(pad->elementWithCookie(0));
    EXPECT_FALSE(pad->elementWithCookie(pad->maxCookie() + 1));
}

TEST_F(VXHIDDeviceTest, AKeyboardHasEachKeyOnce)
{
    HIDModel twice = HIDModels::keyboard();
    twice.descriptor.chop(1);
    twice.descriptor +=
        QByteArray::fromHex("0507 1904 2905 1500 2501 7501 9508 8102" // A and B again
                            "0508 1901 2901 9501 9102 9507 9101 C0"); // Num Lock's light again
    SimulatedHID model(testMachine(), twice);
    const Device keyboard = attach(model);
    const auto count = [&](quint32 usagePage, quint32 usage) {
        return keyboard
            ->elementsWithCriteria({{HIDElementUsagePageKey, usagePage}, {HIDElementUsageKey, usage}})
            .size();
    };
    EXPECT_EQ(count(7, 4), 1u);
    EXPECT_EQ(count(7, 0xE0), 1u);
    EXPECT_EQ(count(8, 1), 2u);
}

TEST_F(VXHIDDeviceTest, DeliversEvents)
{
    SimulatedHID model(testMachine(), HIDModels::keypad());
    const Device keypad = attach(model);
    keypad->enableAllElements();
    keypad->start();
    model.set(0x0C, 0xE9, 1);
    testMachine().settle();

    std::vector<HIDValueEvent> events;
    keypad->setEventCallback([&](VXHIDDevice &device) {
        for (HIDValueEvent event; device.getEvent(event);)
            events.push_back(event);
    });
    model.set(0x0C, 0xE9, 0);
    model.sendReport("\2"
                     "0123456789abcdef");
    testMachine().settle();
    ASSERT_EQ(events.size(), 2u) << "what came before the callback is gone";
    EXPECT_EQ(events[0].cookie, cookieOf(*keypad, 0x0C, 0xE9));
    EXPECT_EQ(events[0].type, HIDElementType::Button);
    EXPECT_EQ(events[0].integer, 0);
    EXPECT_TRUE(events[0].bytes.isEmpty());
    EXPECT_EQ(events[1].bytes, "0123456789abcdef");

    keypad->cancelEventCallback();
    model.set(0x0C, 0xE9, 1);
    testMachine().settle();
    HIDValueEvent event;
    EXPECT_FALSE(keypad->getEvent(event));
}

TEST_F(VXHIDDeviceTest, ItsClientMayLetGoOfItWhileItIsCalled)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    Device pad = attach(model);
    const std::weak_ptr<VXHIDDevice> observed = pad;
    pad->enableAllElements();
    pad->start();
    pad->setEventCallback([&](VXHIDDevice &device) {
        pad.reset();
        EXPECT_EQ(device.product(), "Pad");
    });
    model.set(9, 1, 1);
    testMachine().settle();
    EXPECT_TRUE(observed.expired());
}

TEST_F(VXHIDDeviceTest, ReadsAndWritesValues)
{
    HIDModel plain = HIDModels::keypad();
    plain.productID = 1; // none that is written to in ways of its own
    SimulatedHID model(testMachine(), plain);
    const Device device = attach(model);
    const auto keypad = device->writer();
    const quint32 first = cookieOf(*device, 0xFF00, 3);
    const quint32 second = cookieOf(*device, 0xFF00, 4);

    HIDValueEvent event;
    event.cookie = first;
    event.integer = 5;
    EXPECT_TRUE(keypad->setValueEvent(event));
    event.cookie = second;
    event.integer = 6;
    EXPECT_TRUE(keypad->setValueEvent(event));
    EXPECT_EQ(model.written().back().report, QByteArray("\3\5\6"));
    event.cookie = first;
    EXPECT_TRUE(keypad->getValueEvent(event));
    EXPECT_EQ(event.integer, 5);
    EXPECT_EQ(event.type, HIDElementType::Feature);
    EXPECT_FALSE(device->getInput(event)) << "nobody waits for a feature";
    event.cookie = cookieOf(*device, 0xFF00, 2);
    EXPECT_TRUE(device->getInput(event));
    EXPECT_EQ(event.bytes.size(), 16);

    event.cookie = 1000;
    EXPECT_FALSE(keypad->setValueEvent(event));
    EXPECT_FALSE(keypad->getValueEvent(event));

    size_t length = 0;
    EXPECT_EQ(keypad->getReport({}, length, HIDReportType::Feature, 3), resultBadArgument);
    std::array<quint8, 8> buffer;
    EXPECT_EQ(keypad->getReport(buffer, length, HIDReportType::Feature, 3), resultSuccess);
    EXPECT_EQ(length, 3u);
}

TEST_F(VXHIDDeviceTest, AsksASecondTimeAfterAReset)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    const auto pad = attach(model)->writer();
    std::vector<ResultCode> answers = {resultNotOpen, resultError};
    model.answerRequest = [&](USBRequest &) {
        const ResultCode answer = answers.back();
        answers.pop_back();
        return answer;
    };
    USBRequest request{.requestType = 0x21, .request = 9, .value = 0x300, .index = 0, .data = {}};
    EXPECT_EQ(pad->deviceRequest(request), resultNotOpen);
    ASSERT_EQ(model.requests().size(), 3u);
    EXPECT_EQ(model.requests()[1].request, 0) << "a reset in between";
    model.answerRequest = {};
    EXPECT_EQ(pad->deviceRequest(request), resultSuccess);
    EXPECT_EQ(model.requests().size(), 4u);
}

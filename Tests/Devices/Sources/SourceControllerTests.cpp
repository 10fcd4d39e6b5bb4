#include "Support/Sources.h"

#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"
#include "Peribus/Peribus.h"
#include "Platform/Log.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

/// What the program is told of sources, in short.
class SourceControllerTest : public testing::Test
{
protected:
    SourceControllerTest()
    {
        const std::pair<NotificationName, QString> names[] = {
            {SourceControllerWillAddSourceNotification, "will add"},
            {SourceControllerDidAddSourceNotification, "did add"},
            {SourceControllerWillRemoveSourceNotification, "will remove"},
            {SourceControllerDidRemoveSourceNotification, "did remove"}};
        for (const auto &[name, text] : names)
            observations_.observe(name, [this, text = text](const Notification &notification) {
                const auto *source = as<HIDActivitySource>(notification.sender);
                told_ << text + (source->coordinator() ? "" : " unprepared") +
                             (source->active() ? " running" : "");
            });
        observations_.observe(SourceControllerSourceListDidChangeNotification,
                              [this](const Notification &) { told_ << "list"; });
    }

    /// Device types that come into use change the list as well.
    QStringList told()
    {
        QStringList told = std::exchange(told_, {});
        for (qsizetype i = told.size(); i-- > 1;)
            if (told[i] == "list" && (told[i - 1] == "list" || told[i - 1].startsWith("will add")))
                told.removeAt(i);
        return told;
    }

    SourceController &controller_ = SourceController::sharedSourceController();

private:
    Observations observations_;
    QStringList told_;
};

TEST_F(SourceControllerTest, TellsOfDevicesThatComeAndGo)
{
    SimulatedHID pad(testMachine(), HIDModels::pad());
    pad.attach();
    testMachine().settle();
    EXPECT_THAT(told(), ElementsAre("will add unprepared", "did add running", "list"));

    pad.detach();
    testMachine().settle();
    EXPECT_THAT(told(), ElementsAre("will remove", "did remove", "list"));
    EXPECT_THAT(controller_.allSources(), IsEmpty());

    // Too short for the device to be prepared.
    pad.attach();
    pad.detach();
    testMachine().settle();
    EXPECT_THAT(told(), ElementsAre("will add unprepared", "will remove unprepared", "did remove unprepared",
                                    "list"));
}

TEST_F(SourceControllerTest, LetsGoOfDevicesWhileDisabled)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    const std::weak_ptr<DeviceCoordinator> coordinator = Sources::attach(model)->coordinator();
    told();
    controller_.disable();
    controller_.disable();
    EXPECT_THAT(told(), ElementsAre("will remove", "did remove", "list"));
    EXPECT_TRUE(coordinator.expired());
    EXPECT_FALSE(Peribus::sharedManager().devices().front()->isRunning());

    controller_.enable();
    controller_.enable();
    EXPECT_THAT(told(), ElementsAre("did add unprepared"));
    testMachine().settle();
    EXPECT_THAT(told(), ElementsAre("did add running", "list"));
}

/// Sleep and a change of users can end in the moment in which a device is plugged in.
TEST_F(SourceControllerTest, UsesADeviceThatCameWhileItWasDisabled)
{
    Observations observations;
    observations.observe(PeribusWillAddDeviceNotification, [&](const Notification &) {
        controller_.disable();
        testMachine().mainLoop().callAfterTurn([&] { controller_.enable(); });
    });
    SimulatedHID model(testMachine(), HIDModels::pad());
    const auto source = Sources::attach(model);
    ASSERT_TRUE(source);
    EXPECT_TRUE(source->active());
    EXPECT_EQ(controller_.allSources().size(), 1u);
}

TEST_F(SourceControllerTest, KeepsTheNumbersOfIdenticalDevices)
{
    SimulatedHID first(testMachine(), HIDModels::pad());
    SimulatedHID second(testMachine(), HIDModels::pad());
    const auto one = Sources::attach(first, 0x0110'0000);
    EXPECT_EQ(one->userVisibleName(), "Pad — Testwerk (Gamepad)");
    const auto two = Sources::attach(second, 0x0120'0000);
    EXPECT_EQ(two->userVisibleName(), "Pad — Testwerk (Gamepad) #2");
    EXPECT_THAT(controller_.allSources(), ElementsAre(one, two));
    EXPECT_EQ(controller_.activitySourceForAttributes(Sources::record(*one, 0)), one);
    EXPECT_EQ(controller_.activitySourceForAttributes(Sources::record(*one, 1)), one);
    EXPECT_EQ(controller_.activitySourceForAttributes(Sources::record(*one, 2)), two);
    EXPECT_EQ(controller_.activitySourceForAttributes(Sources::record(*one, 3)), nullptr);

    first.detach();
    testMachine().settle();
    EXPECT_EQ(controller_.activitySourceForAttributes(Sources::record(*two, 1)), two)
        << "the only one is the first";
    EXPECT_EQ(controller_.activitySourceForAttributes(Sources::record(*two, 2)), nullptr);
}

TEST_F(SourceControllerTest, KnowsSourcesByTheirDescriptors)
{
    SimulatedHID first(testMachine(), HIDModels::keypad());
    SimulatedHID second(testMachine(), HIDModels::keypad());
    Sources::attach(first);
    const auto source = Sources::attach(second);
    EXPECT_EQ(source->sourceDescriptor(), "HID:1:1523:1029:12:1:2");
    for (const char *pattern :
         {"HID:1:1523:1029:12:1:2", "hid:1:1523:*:12:1:*", "HID:1:1523:1029:12:1:2:extra"})
        EXPECT_TRUE(source->matchesSourceDescriptor(pattern)) << pattern;
    for (const char *pattern : {"", "HID", "MIDI:1:1523:1029:12:1:2", "HID:2:1523:1029:12:1:2",
                                "HID:1:1523:1029:12:1", "HID:1:1523:1029:12:1:1", "HID:1:1523:1030:12:1:2"})
        EXPECT_FALSE(source->matchesSourceDescriptor(pattern)) << pattern;
}

TEST_F(SourceControllerTest, TrustsADoubtfulControlOnceItGaveAnEvent)
{
    SimulatedHID model(testMachine(), HIDModels::pad());
    const auto source = Sources::attach(model);
    const auto button = Sources::elementTypeOf(*source, 9, 1);
    button->doubtful = true;

    int changes = 0;
    Observations observations;
    observations.observe(ElementPreferencesChangedNotification, button.get(),
                         [&](const Notification &) { ++changes; });
    observations.observe(ActivitySourceChangedNotification, source.get(),
                         [&](const Notification &) { ++changes; });
    for (const int value : {1, 0}) {
        model.set(9, 1, value);
        testMachine().settle();
        EXPECT_FALSE(button->doubtful);
        EXPECT_EQ(changes, 2);
    }
}

TEST_F(SourceControllerTest, UsesTheDevicesThatTheProgramIsMadeFor)
{
    useOwnChoiceOfDevices();
    HIDModel refused = HIDModels::keyboard();
    refused.vendorID = 0x05AC;
    refused.productID = 0x1107;
    SimulatedHID models[] = {{testMachine(), HIDModels::keyboard()},
                             {testMachine(), HIDModels::keypad()},
                             {testMachine(), HIDModels::mouse()},
                             {testMachine(), refused}};
    for (SimulatedHID &model : models)
        model.attach();
    testMachine().settle();
    QStringList names;
    for (const auto &source : controller_.allSources())
        names << source->name();
    EXPECT_THAT(names, ElementsAre("Keyboard", "Keypad"));
}

TEST_F(SourceControllerTest, TellsOfMissingRightsToThoseDevicesWhenTheyCome)
{
    useOwnChoiceOfDevices();
    SimulatedHID models[] = {{testMachine(), HIDModels::mouse()},
                             {testMachine(), HIDModels::keyboard()},
                             {testMachine(), HIDModels::keypad()}};
    LogCapture log;
    for (SimulatedHID &model : models) {
        testMachine().advance(60);
        model.openResult = resultExclusiveAccess;
        model.attach();
    }
    testMachine().settle();
    EXPECT_THAT(log.messages().filter("may not"), ElementsAre("You may not use Keypad."));
    EXPECT_THAT(problemsOfUsedDevices(), ElementsAre("You may not use Keypad."));
}

} // namespace

#include "Support/Programming.h"

#include "Basics/CorvaneUndoManager.h"
#include "Basics/ElementIdentifier.h"
#include "Programming/Sources/ControlElements.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

class SourceElementTest : public testing::Test
{
protected:
    /// A block for a control, as the palette makes it.
    static Programming::Block block(const QString &name, const HIDActivitySource &source, quint32 page,
                                    quint32 usage, const QVariantMap &settings = {})
    {
        const auto elementType = Sources::elementTypeOf(source, page, usage);
        QVariantMap dictionary =
            SourceElement::dictionaryForElement(*elementType, source.device()->attributes());
        dictionary.insert(settings);
        return {name, "", dictionary};
    }

    static QVariant identityOf(const HIDActivitySource &source, quint32 page, quint32 usage)
    {
        return QVariant::fromValue(HIDElementIdentity::withElementType(
            *Sources::elementTypeOf(source, page, usage), source.device()->attributes()));
    }

    static void set(SimulatedHID &model, quint32 page, quint32 usage, int value)
    {
        model.set(page, usage, value);
        testMachine().settle();
    }

    static void plug(SimulatedHID &model, quint32 port)
    {
        model.attach(port);
        testMachine().settle();
    }

    static void unplug(SimulatedHID &model)
    {
        model.detach();
        testMachine().settle();
    }

    SimulatedHID model_{testMachine(), HIDModels::pad()};
    const std::shared_ptr<HIDActivitySource> pad_ = Sources::attach(model_);
};

TEST_F(SourceElementTest, AnExportNamesTheDeviceTypesThatItNeeds)
{
    const Programming programming({block("one", *pad_, 9, 1), block("two", *pad_, 9, 2)});
    const QVariantMap item = RootGroup::defaultRootGroup()->scratchpadRepresentation();
    EXPECT_THAT(item.value("DependentDeviceTypes").value<std::vector<std::shared_ptr<Object>>>(),
                ElementsAre(programming.block<SourceElement>("one").identity()->deviceType()));
}

TEST_F(SourceElementTest, JoinsABlockThatLiesWhereExistingPagesHaveIt)
{
    const Programming programming({block("key", *pad_, 9, 1), {"toggle", "Toggle"}});
    programming.block("toggle").doSetLocationInWorkspace({0, 23});
    EXPECT_EQ(programming.block("toggle").input().outputConnection(), &programming.block("key").output());
}

TEST_F(SourceElementTest, AStickThatCameToRestWhileThePageDidPushesNoMore)
{
    const Programming programming({block("x", *pad_, 1, 0x30)});
    set(model_, 1, 0x30, 100);
    programming.page().disable();
    set(model_, 1, 0x30, 0);
    EXPECT_EQ(programming.output("x"), 100);
    programming.page().enable();
    EXPECT_EQ(programming.output("x"), 0);
}

TEST_F(SourceElementTest, FollowsADeviceFromPortToPort)
{
    const Programming programming({block("kept", *pad_, 9, 1),
                                   block("reset", *pad_, 9, 1, {{"UseDetachedValue", true}}),
                                   block("x", *pad_, 1, 0x30, {{"UseDetachedValue", true}}),
                                   {"toggle", "Toggle"}},
                                  {"kept>toggle"});
    const quint64 passes = RootGroup::defaultRootGroup()->pageController()->updateGeneration();
    set(model_, 9, 1, 1);
    EXPECT_EQ(programming.output("kept"), 1);
    EXPECT_EQ(programming.output("reset"), 1);
    EXPECT_EQ(programming.output("toggle"), 1);
    EXPECT_EQ(RootGroup::defaultRootGroup()->pageController()->updateGeneration(), passes + 1);

    unplug(model_);
    EXPECT_EQ(programming.output("kept"), 1);
    EXPECT_EQ(programming.output("reset"), 0);
    EXPECT_EQ(programming.output("x"), 128);

    SimulatedHID sameModel(testMachine(), HIDModels::pad());
    plug(sameModel, 0x0310'0000);
    EXPECT_EQ(programming.output("kept"), 0) << "the button was let go in the meantime";
    EXPECT_EQ(programming.output("x"), 0);
    set(sameModel, 9, 1, 1);
    EXPECT_EQ(programming.output("kept"), 1);
    EXPECT_EQ(programming.output("reset"), 1);
}

TEST_F(SourceElementTest, TellsIdenticalDevicesApart)
{
    SimulatedHID otherModel(testMachine(), HIDModels::pad());
    const auto other = Sources::attach(otherModel, 0x0120'0000);
    const Programming programming({block("first", *pad_, 9, 1), block("second", *other, 9, 1)});
    const auto outputs = [&] {
        return std::vector<int>{programming.output("first"), programming.output("second")};
    };
    set(otherModel, 9, 1, 1);
    EXPECT_THAT(outputs(), ElementsAre(0, 1));
    set(model_, 9, 1, 1);
    set(otherModel, 9, 1, 0);
    EXPECT_THAT(outputs(), ElementsAre(1, 0));

    unplug(otherModel);
    plug(otherModel, 0x0320'0000);
    set(otherModel, 9, 1, 1);
    set(model_, 9, 1, 0);
    EXPECT_THAT(outputs(), ElementsAre(0, 1));
}

TEST_F(SourceElementTest, LivesAgainAfterItsDeletionWasUndone)
{
    const Programming programming({block("button", *pad_, 9, 1)});
    const auto button = shared(&programming.block<ButtonElement>("button"));
    programming.page().doRemoveChildren({button});
    EXPECT_EQ(button->deviceCoordinator(), nullptr);
    unplug(model_);
    plug(model_, SimulatedHID::firstPort);

    CorvaneUndoManager::currentUndoManager()->undo();
    testMachine().settle();
    set(model_, 9, 1, 1);
    EXPECT_EQ(programming.output("button"), 1);
}

TEST_F(SourceElementTest, HoldsAPageOnUntilItIsCutOff)
{
    const Programming layer{{{"inside", "Toggle"}}};
    layer.page().doDisable();
    const Programming programming({block("key", *pad_, 9, 1),
                                   {"on",
                                    "Property",
                                    {{"Target", vxwStringWithElementIdentifier(layer.page().identifier())},
                                     {"True Action", "Enable"},
                                     {"False Action", "Disable"}}}},
                                  {"key>on"});
    InputConnection &input = programming.block("on").input();
    const auto remove = [&](const char *name) {
        programming.page().doRemoveChildren({shared(&programming.block(name))});
    };
    const std::function<void()> edits[] = {
        [&] { remove("key"); },
        [&] { remove("on"); },
        [&] { programming.block("on").doChange("Target", 0); },
        [&] {
            programming.page().connectionController()->doChangeWires({{&input, nullptr}});
        },
    };
    for (const auto &edit : edits) {
        set(model_, 9, 1, 0);
        set(model_, 9, 1, 1);
        EXPECT_TRUE(layer.page().isEnabled());
        CorvaneUndoManager::currentUndoManager()->endTurn();
        edit();
        testMachine().settle();
        EXPECT_FALSE(layer.page().isEnabled());
        layer.page().doEnable();
        set(model_, 9, 1, 0);
        EXPECT_TRUE(layer.page().isEnabled()) << "its OFF action came already";
        CorvaneUndoManager::currentUndoManager()->endTurn();
        CorvaneUndoManager::currentUndoManager()->undo();
        CorvaneUndoManager::currentUndoManager()->undo();
    }

    set(model_, 9, 1, 1);
    CorvaneUndoManager::currentUndoManager()->endTurn();
    programming.page().parent()->doRemoveChildren({shared(&programming.page())});
    testMachine().settle();
    EXPECT_FALSE(layer.page().isEnabled());
    CorvaneUndoManager::currentUndoManager()->undo();
    testMachine().settle();
    EXPECT_TRUE(layer.page().isEnabled()) << "the key is still down";
}

TEST_F(SourceElementTest, TakesAnotherControlAsOneUndoableStep)
{
    const Programming programming({block("axis", *pad_, 1, 0x30, {{"DetachedValue", 5}})});
    auto &axis = programming.block<AxisElement>("axis");
    const auto before = axis.identity();
    const auto detachedValue = [&] {
        QVariantMap properties;
        axis.addPropertiesToDictionary(properties);
        return properties.value("DetachedValue").toInt();
    };

    EXPECT_TRUE(axis.doChange("Identity", identityOf(*pad_, 1, 0x31)));
    EXPECT_EQ(detachedValue(), 128) << "the middle";
    set(model_, 1, 0x31, 77);
    EXPECT_EQ(programming.output("axis"), 77);

    CorvaneUndoManager::currentUndoManager()->undo();
    EXPECT_EQ(axis.identity(), before);
    EXPECT_EQ(detachedValue(), 5);
    CorvaneUndoManager::currentUndoManager()->redo();
    EXPECT_EQ(axis.elementName(), "Y");
    EXPECT_EQ(detachedValue(), 128);

    axis.doChange("Identity", identityOf(*pad_, 1, 0x39));
    EXPECT_EQ(axis.dictRepresentation().value("Type"), "Hatswitch");
    EXPECT_EQ(axis.maximumOutputValue(), 8) << "a hat that is not pressed";
}

TEST_F(SourceElementTest, TellsInspectorsWhatSeveralBlocksShare)
{
    SimulatedHID mouseModel(testMachine(), HIDModels::mouse());
    const auto mouse = Sources::attach(mouseModel);
    const Programming programming({block("x", *pad_, 1, 0x30),
                                   block("y", *pad_, 1, 0x31, {{"UseDetachedValue", true}}),
                                   block("mouse", *mouse, 1, 0x30),
                                   {"none", "Axis"}});
    const auto common = [&](const char *one, const char *other) {
        return PropertyHolder::commonPropertiesOfObjects(
            {shared(&programming.block(one)), shared(&programming.block(other))});
    };
    QVariantMap properties = common("x", "y");
    EXPECT_EQ(properties.value("DeviceDescriptorString"), "121:6:1:5");
    EXPECT_EQ(properties.value("DetachedValue"), 128);
    EXPECT_FALSE(properties.contains("ElementName"));
    EXPECT_FALSE(properties.contains("UseDetachedValue"));

    properties = common("mouse", "x");
    EXPECT_FALSE(properties.contains("DeviceDescriptorString"));
    EXPECT_EQ(properties.value("FilterRepeatedEvents"), false) << "the other can't set it";

    properties = common("none", "x");
    EXPECT_FALSE(properties.contains("HasIdentity"));
    EXPECT_EQ(properties.value("Identity").value<std::shared_ptr<HIDElementIdentity>>(),
              programming.block<SourceElement>("x").identity());
}

TEST_F(SourceElementTest, GivesWhatItsModifiersAllow)
{
    const Programming programming({block("button", *pad_, 9, 1),
                                   block("x", *pad_, 1, 0x30),
                                   {"source", "TestSource"},
                                   {"modifier", "Modifier", {{"Name", "M"}, {"Scope", 2}}}},
                                  {"source>modifier"});
    auto &modifier = programming.block<ModifierElement>("modifier");
    for (const char *name : {"button", "x"})
        programming.block<SourceElement>(name).addRequiredModifier(modifier, ModifierElement::RequiredOn);
    set(model_, 9, 1, 1);
    set(model_, 1, 0x30, 9);
    EXPECT_EQ(programming.output("button"), 0);
    EXPECT_EQ(programming.output("x"), 0);
}

/// A rate that gaming devices reach, for three minutes.
TEST_F(SourceElementTest, LosesNoChangeOfAFastDevice)
{
    const Programming programming({block("button", *pad_, 9, 1)});
    const OutputConnection &output = *programming.block("button").connections().outputAtIndex(0);
    const QByteArray reports[] = {QByteArray::fromHex("808080800000"), QByteArray::fromHex("808080801000")};
    int lost = 0;
    for (int i = 1; i <= 180'000; ++i) {
        model_.sendReport(reports[i % 2]);
        testMachine().advance(0.001);
        lost += output.value() != i % 2;
    }
    EXPECT_EQ(lost, 0);
}

} // namespace

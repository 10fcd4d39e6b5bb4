#include "Support/Programming.h"

#include "Basics/Color.h"
#include "Basics/CorvaneUndoManager.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Devices/UsedDevices.h"
#include "Platform/Log.h"
#include "Programming/Configurations/ControllerPage.h"
#include "Programming/Sources/ButtonGroupElement.h"
#include "Programming/Sources/DeviceElement.h"
#include "Programming/Sources/DeviceLights.h"
#include "Programming/Sources/FeatureElements.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

QVariantMap with(QVariantMap dictionary, const QVariantMap &more)
{
    dictionary.insert(more);
    return dictionary;
}

struct Plugged {
    explicit Plugged(const HIDModel &hidModel) : model(testMachine(), hidModel) {}
    Plugged(const HIDModel &like, quint16 vendorID, quint16 productID)
        : Plugged({vendorID, productID, like.manufacturer, like.product, like.descriptor})
    {
    }

    qint64 button(quint32 number) const { return Sources::cookieOf(*source, 9, number); }
    void press(quint32 number, int value)
    {
        model.set(9, number, value);
        testMachine().settle();
    }

    /// What the palette makes of the control of that name.
    QVariantMap blockFor(const QString &name, const QVariantMap &settings = {}) const
    {
        const auto type = KnownDevicesController::sharedController().deviceTypeForDevice(*source->device());
        return with(SourceElement::dictionaryForElement(*type->elementTypeWithName(name, false),
                                                        source->device()->attributes()),
                    settings);
    }

    SimulatedHID model;
    const std::shared_ptr<HIDActivitySource> source = Sources::attach(model);
};

TEST(ButtonGroupTest, ReadsItsButtonsFromEveryForm)
{
    const QVariantList cookies{3, 4};
    const QVariantList criteria{QVariantMap{{HIDElementCookieKey, 7}}, "none"};
    const std::pair<QVariantMap, QVariant> cases[] = {
        {{{"ElementTypes", QVariantList()}, {"Cookie Array", cookies}}, {}},
        {{{"ElementTypes", QVariantList{1, "2"}}}, {}},
        {{{"ElementCriteria", QVariantList()}, {"Cookie Array", cookies}}, cookies},
        {{{"ElementCriteria", criteria}, {"Cookie Array", cookies}}, QVariantList{7}},
    };
    const auto read = [](const QVariantMap &settings) {
        return ActionElement::actionElementWithDictionary(with(settings, {{"Type", "ButtonGroup"}}));
    };
    LogCapture log;
    for (const auto &[settings, buttons] : cases)
        EXPECT_EQ(read(settings)->dictRepresentation().value("ElementTypes"), buttons);
    EXPECT_EQ(read({{"Logic Type", "and"}})->dictRepresentation().value("Logic Type"), "OR");
    for (const char *key : {"Logic Type", "OFFElementTypes", "ElementCriteria", "Cookie Array"})
        EXPECT_FALSE(read({{key, 1}})) << key;
}

TEST(ButtonGroupTest, FollowsEditsAndTakesItsButtonsToAnotherDevice)
{
    Plugged pad(HIDModels::pad());
    Plugged joystick(HIDModels::joystick());
    const Programming programming(
        {{"group", "", ButtonGroupElement::defaultDictionaryWithSource(*pad.source)}});
    auto &group = programming.block<ButtonGroupElement>("group");
    group.doAddOffTypeIDArray({pad.button(1), pad.button(2)});
    group.doAddOnTypeIDArray({pad.button(1), pad.button(12)});
    EXPECT_EQ(group.requiredStateForTypeID(pad.button(2)), ButtonGroupElement::Released);
    pad.press(1, 1);
    EXPECT_EQ(programming.output("group"), 0);
    pad.press(12, 1);
    EXPECT_EQ(programming.output("group"), 1);
    testMachine().advance(1);

    const QVariantMap before = group.dictRepresentation();
    group.doChange("Identity",
                   QVariant::fromValue(HIDElementIdentity::byChanging(
                       group.identity().get(), joystick.source->device()->attributes(), 0, nullptr)));
    testMachine().settle();
    EXPECT_EQ(programming.output("group"), 0);
    EXPECT_EQ(group.dictRepresentation().value("ElementTypes"), QVariantList{joystick.button(1)});
    joystick.press(1, 1);
    EXPECT_EQ(programming.output("group"), 1);

    CorvaneUndoManager::currentUndoManager()->undo();
    EXPECT_EQ(group.dictRepresentation(), before);
    group.doRemoveAllTypeIDs();
    testMachine().settle();
    EXPECT_EQ(programming.output("group"), 0) << "no button is left that could turn it OFF";
}

/// Where a port has no power meanwhile, the pad stays attached, but nobody hears of the key.
TEST(ButtonBlockTest, KnowsAfterASleepWhichKeysWereLetGo)
{
    Plugged pad(HIDModels::truePad()), other(HIDModels::truePad(1049));
    const Programming programming({{"letGo", "Button", pad.blockFor("Button 1")},
                                   {"toggle", "Toggle"},
                                   {"held", "Button", other.blockFor("Button 1")}},
                                  {"letGo>toggle"});
    pad.press(1, 1);
    other.press(1, 1);
    testMachine().session().setAsleep(true);
    pad.model.hasPower = other.model.hasPower = false;
    pad.press(1, 0);
    pad.model.hasPower = other.model.hasPower = true;
    testMachine().session().setAsleep(false);
    testMachine().settle();
    EXPECT_EQ(programming.output("letGo"), 0);
    EXPECT_EQ(programming.output("held"), 1);
    EXPECT_EQ(programming.output("toggle"), 1);
    pad.press(1, 1);
    EXPECT_EQ(programming.output("toggle"), 0) << "the next press was lost";
}

TEST(DeviceBlockTest, ChangesWhichOfSeveralDevicesItWatches)
{
    const Plugged pad(HIDModels::pad());
    const Programming programming(
        {{"first", "Device", DeviceElement::defaultDictionaryWithSource(*pad.source)},
         {"second", "Device", DeviceElement::defaultDictionaryWithSource(*pad.source)},
         {"none", "Device"}});
    EXPECT_EQ(programming.output("first"), 1);
    EXPECT_TRUE(programming.block("second").doChange("Index", 2));
    EXPECT_EQ(programming.output("second"), 0) << "there is no second one";
    EXPECT_FALSE(programming.block("none").doChange("Index", 2));
    EXPECT_TRUE(programming.block("second").settingsToolTip().endsWith(
        "Controller: Pad\nReport: The Second Controller"));
    EXPECT_FALSE(programming.block("none").dictRepresentation().contains(HIDDeviceAttributesKey));

    const auto common = [&](const char *other) {
        return PropertyHolder::commonPropertiesOfObjects(
            {shared(&programming.block("first")), shared(&programming.block(other))});
    };
    EXPECT_TRUE(common("second").contains("Attributes") && !common("second").contains("Index"));
    EXPECT_FALSE(common("none").contains("Attributes"));
}

TEST(DeviceBlocksTest, AKeyboardThatIsClosedIsAProblemOnlyWhereTheyUseIt)
{
    Plugged keyboard(HIDModels::keyboard());
    const QVariantMap key = keyboard.blockFor(Sources::elementTypeOf(*keyboard.source, 7, 4)->name());
    keyboard.model.detach();
    keyboard.model.openResult = resultExclusiveAccess;
    Sources::attach(keyboard.model);
    RootGroup::defaultRootGroup();
    EXPECT_THAT(problemsOfUsedDevices(), ElementsAre());
    const Programming programming{{{"key", "Button", key}}};
    EXPECT_THAT(problemsOfUsedDevices(), ElementsAre("You may not use Keyboard."));
}

TEST(FeatureBlockTest, IsOfTheKindThatKnowsItsFeature)
{
    const Plugged pad(HIDModels::keypad(), 1523, 1227);
    const Plugged keypad(HIDModels::keyboard(), 5426, 275);
    const Plugged mouse(HIDModels::mouse(), 4152, 1911);
    const auto report = [&] { return pad.model.written().back().report.first(3).toHex(); };
    const auto messages = [&] {
        const auto &requests = keypad.model.requests(); // each is followed by the one that reads it back
        return (requests.end()[-4].data.mid(7, 4) + requests.end()[-2].data.mid(7, 4)).toHex();
    };
    const auto request = [&] { return mouse.model.requests().back().data.toHex(); };
    const struct {
        QVariantMap block;
        const char *className;
        std::function<QByteArray()> sent;
        const char *on;
        const char *off;
    } cases[] = {
        {pad.blockFor("Backlight Intensity",
                      {{"OnBlueIntensity", 0.25}, {"OnRedIntensity", 0.5}, {"UseOffIntensity", false}}),
         "BooleanFeatureElement_Xkeys_Backlights", report, "bb90a5", "bb90a5"},
        {keypad.blockFor("Key Backlight",
                         {{"OnValue", 3}, {"OnBrightness", 7.0}, {"OffValue", 2}, {"OffBrightness", 0.2}}),
         "BooleanFeatureElement_Orbweaver_Backlights", messages, "02010500030105ff", "0201050203010533"},
        {mouse.blockFor("DPI Setting", {{"OnValue", 9}, {"OffValue", 2}}),
         "BooleanFeatureElement_BlizzardMouse_DPISetting", request, "06", "02"},
        {mouse.blockFor("LED 2", {{"RedValue", 1}, {"GreenValue", 2}, {"OffBlueValue", 3}}),
         "RGBFeatureElement", request, "0102ff", "000003"},
    };
    LogCapture log; // the keypad does not repeat what it was told
    for (const auto &one : cases) {
        SCOPED_TRACE(one.className);
        const QVariantMap saved =
            ActionElement::actionElementWithDictionary(with(one.block, {{"Unknown", 5}}))
                ->dictRepresentation();
        const Programming programming({{"in", "TestSource"}, {"feature", saved["Type"].toString(), saved}},
                                      {"in>feature"});
        EXPECT_STREQ(programming.block("feature").classOf().name, one.className);
        EXPECT_EQ(programming.block("feature").dictRepresentation().value("Unknown"), 5);
        programming.send("in", 1);
        testMachine().advance(1); // which the mouse needs at first
        EXPECT_STREQ(one.sent().constData(), one.on);
        programming.send("in", 0);
        testMachine().settle();
        EXPECT_STREQ(one.sent().constData(), one.off);
    }
}

/// Answers the beginnings of all reports that were written since it was last asked.
static auto reportsTo(const Plugged &pad)
{
    return [&pad, before = pad.model.written().size()]() mutable {
        testMachine().settle();
        QStringList reports;
        for (; before < pad.model.written().size(); ++before)
            reports << pad.model.written()[before].report.first(3).toHex();
        return reports.join(' ');
    };
}

TEST(LightBlockTest, ABlockForAllLightsThatGoesSparesThoseThatAreON)
{
    const Plugged pad(HIDModels::keypad(), 1523, 1227);
    auto written = reportsTo(pad);
    const Programming programming({{"in", "TestSource"},
                                   {"key", "LightEmittingDiode", pad.blockFor("Blue Backlight 1")},
                                   {"all", "LightEmittingDiode", pad.blockFor("All Blue Backlights")}},
                                  {"in>key", "in>all"});
    programming.settle("in", 1);
    written();
    programming.page().doRemoveChildren({shared(&programming.block("all"))});
    EXPECT_EQ(written(), "b60000 b50001");
}

TEST(LightBlockTest, ItsLightFollowsEditsAndGoesOutWithTheBlockOrTheMasterSwitch)
{
    const Plugged pad(HIDModels::keypad(), 1523, 1227);
    const auto root = RootGroup::defaultRootGroup();
    auto written = reportsTo(pad);
    const Programming programming({{"in", "TestSource"},
                                   {"led", "LightEmittingDiode", pad.blockFor("LED 1")},
                                   {"level", "BooleanFeature", pad.blockFor("Backlight Intensity")}},
                                  {"in>led", "in>level"});
    EXPECT_EQ(written(), "b30600");
    programming.settle("in", 1);
    EXPECT_EQ(written(), "b30601 bbffff");

    ActionElement &led = programming.block("led");
    led.doChange("OnAction", LEDElement::TurnOff);
    programming.block("level").doChange("OnRedIntensity", 0.0);
    EXPECT_EQ(written(), "b30600");
    CorvaneUndoManager::currentUndoManager()->undo();
    CorvaneUndoManager::currentUndoManager()->undo();
    EXPECT_EQ(written(), "b30601");
    led.doChange("Identity", QVariant::fromValue(*HIDElementIdentity::withDictionary(pad.blockFor("LED 2"))));
    EXPECT_EQ(written(), "b30600 b30701");

    root->disable();
    EXPECT_EQ(written(), "b30700");
    root->enable();
    EXPECT_EQ(written(), "b30701 bbffff");
    programming.page().doRemoveChildren({shared(&led)});
    EXPECT_EQ(written(), "b30700");
    CorvaneUndoManager::currentUndoManager()->undo();
    EXPECT_EQ(written(), "b30701");

    const auto page = shared(&programming.page());
    const auto group = page->parent();
    group->doRemoveChildren({page});
    written();
    group->doAddChildren({page});
    EXPECT_EQ(written(), "b30701 bbffff") << "the page has moved";
}

TEST(LightBlockTest, TheIntensityIsFullAgainWhenNoBlockSetsIt)
{
    const Plugged pad(HIDModels::keypad(), 1523, 1227);
    auto written = reportsTo(pad);
    const Programming programming(
        {{"in", "TestSource"},
         {"level", "BooleanFeature", pad.blockFor("Backlight Intensity", {{"OnBlueIntensity", 0.25}})},
         {"key", "LightEmittingDiode", pad.blockFor("Blue Backlight 1")}},
        {"in>level", "in>key"});
    EXPECT_EQ(written(), "b50000") << "a new block sets nothing until it is ON";
    programming.settle("in", 1);
    EXPECT_EQ(written(), "bb90ff b50001");
    DeviceLights::shared().putOut();
    EXPECT_EQ(written(), "b50000 bbffff") << "the other way round they would flash";
    programming.page().doRemoveChildren({shared(&programming.block("level"))});
    EXPECT_EQ(written(), "bbffff");
}

TEST(GamingMousePageTest, WritesToTheMouseWhatDiffersWhileItIsActive)
{
    const Plugged mouse(HIDModels::mouse(), 4152, 1911);
    const auto page = ControllerPage::controllerPageWithDevice(*mouse.source->device());
    const auto root = RootGroup::defaultRootGroup();
    root->enable();
    root->doAddChildren({page});
    const auto sentFor = [&](const char *property, const QVariant &value) {
        const auto &requests = mouse.model.requests();
        QByteArrayList sent;
        const auto before = std::ssize(requests);
        page->doChange(property, value);
        testMachine().advance(1); // at first it needs that long
        for (auto each = requests.begin() + before; each != requests.end(); ++each)
            if (each->requestType == 0x21)
                sent << QByteArray::number(each->index, 16) + ':' + each->data.toHex();
        return sent.join(' ').toStdString();
    };
    const QString blue = Color(Color::CalibratedRGB, {0, 0, 1, 1}).vxw_stringValue();

    EXPECT_EQ(sentFor("DPISetting", 3), "1:03");
    EXPECT_EQ(sentFor("LEDColor", blue), "");
    EXPECT_EQ(sentFor("SetLEDColor", true), "103:0000ff 203:0000ff 303:0000ff");
    EXPECT_EQ(sentFor("LEDTempColor", Color(Color::CalibratedRGB, {1, 0, 0, 1}).vxw_stringValue()), "");
    EXPECT_EQ(sentFor("PollingRate", 2), "2:02");
    page->doDisable();
    EXPECT_EQ(sentFor("LEDIntensity", 4), "");
    root->doRemoveChildren({page});
}

} // namespace

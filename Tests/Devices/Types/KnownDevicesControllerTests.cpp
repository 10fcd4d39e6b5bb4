#include "Devices/Types/KnownDevicesController.h"

#include "Basics/CorvaneUndoManager.h"
#include "Basics/ProgramRole.h"
#include "Peribus/Peribus.h"
#include "Platform/Folders.h"
#include "Platform/Log.h"
#include "Platform/Preferences.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Support/HIDModels.h"
#include "Support/TestMachine.h"

#include <QDir>

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

const QVariantMap button = {{HIDElementCookieKey, 4},        {HIDElementTypeKey, 2},
                            {HIDElementUsagePageKey, 9},     {HIDElementUsageKey, 1},
                            {HIDElementNameKey, "Button 1"}, {"StandardClass", "ButtonElement"}};

/// A version of a keypad of the kind that users may edit.
QVariantMap stored(int version, const QVariantMap &more = {})
{
    QVariantMap dictionary = {{HIDDeviceManufacturerKey, "Testwerk"},
                              {HIDDeviceProductKey, "Keypad"},
                              {HIDDeviceVendorIDKey, 1523},
                              {HIDDeviceProductIDKey, 1029},
                              {HIDDeviceUsagePageKey, 12},
                              {HIDDeviceUsageKey, 1},
                              {HIDDeviceVersionKey, version},
                              {HIDDeviceMaxCookieKey, 4},
                              {HIDElementCookieKey, QVariantMap{{"4", button}}}};
    dictionary.insert(more);
    return dictionary;
}

std::shared_ptr<DeviceType> type(int version, const QVariantMap &more = {})
{
    return DeviceType::withDictionary(stored(version, more), 450);
}

QVariantMap virtualMouse(const QString &serialNumber)
{
    return {{HIDDeviceManufacturerKey, "Halvex"},
            {HIDDeviceVendorIDKey, 0},
            {HIDDeviceProductIDKey, 0},
            {HIDDeviceUsagePageKey, 1},
            {HIDDeviceUsageKey, 2},
            {HIDDeviceSerialNumberKey, serialNumber}};
}

/// The same type from a system that numbers the controls otherwise: each has the number of the next.
QVariantMap renumbered(QVariantMap type)
{
    QVariantMap controls;
    for (const QVariant &each : type[HIDElementCookieKey].toMap()) {
        QVariantMap control = each.toMap();
        const int number = control[HIDElementCookieKey].toInt() + 1;
        control.insert({{HIDElementCookieKey, number}, {"TypeID", number}});
        controls.insert(QString::number(number), control);
    }
    type[HIDElementCookieKey] = controls;
    return type;
}

class KnownDevicesControllerTest : public testing::Test
{
protected:
    KnownDevicesControllerTest()
    {
        QDir().mkpath(folder_);
        QFile::remove(path_);
        Peribus::sharedManager();
    }
    ~KnownDevicesControllerTest() override { setProgramRole(ProgramRole::Editor); }

    /// What a new process would find.
    static std::shared_ptr<KnownDevicesController> start()
    {
        const auto controller = std::make_shared<KnownDevicesController>();
        controller->rebuild();
        return controller;
    }
    std::shared_ptr<KnownDevicesController> startWith(const QVariantMap &file)
    {
        EXPECT_TRUE(writePropertyListFile(path_, file));
        return start();
    }

    std::shared_ptr<VXHIDDevice> attach() { return attach(keypad_); }
    static std::shared_ptr<VXHIDDevice> attach(SimulatedHID &hid)
    {
        hid.attach();
        testMachine().settle();
        return Peribus::sharedManager().devices().back();
    }

    static std::vector<quint32> versions(const DeviceTypesController &controller)
    {
        std::vector<quint32> result;
        for (const auto &[key, types] : controller.deviceTypes())
            for (const auto &type : types)
                result.push_back(type->version());
        return result;
    }

    const QString folder_ = Folders::data();
    const QString path_ = folder_ + "/Known Devices.plist";
    const QString key_ = "1523:1029:12:1";
    SimulatedHID keypad_{testMachine(), HIDModels::keypad()};
};

TEST_F(KnownDevicesControllerTest, RemembersDevicesAndWhatTheUserMadeOfThem)
{
    auto known = start();
    const auto device = attach();
    EXPECT_FALSE(known->deviceTypeForDevice(*device));
    EXPECT_FALSE(known->needsToBeWritten());

    known->updateDeviceType(*device);
    const auto learnt = known->deviceTypeForDevice(*device);
    ASSERT_TRUE(learnt);
    EXPECT_TRUE(known->canEditDeviceType(*learnt));
    known->elementTypeForElement(*device->elements().back())->userName = "Light";
    EXPECT_TRUE(known->writeToFileIfNeeded());
    EXPECT_FALSE(known->needsToBeWritten());

    known = start();
    known->updateDeviceType(*device);
    EXPECT_EQ(known->elementTypeForElement(*device->elements().back())->name(), "Light");
    EXPECT_EQ(known->masterDeviceTypeForDevice(*device)->elementTypeWithName("Light", true), nullptr);
    EXPECT_EQ(known->deviceTypeCount(), 1);
}

TEST_F(KnownDevicesControllerTest, DescribesADeviceByTheVersionThatIsKnown)
{
    const auto device = attach();
    QVariantMap other = DeviceType::withDevice(*device)->dictRepresentation();
    other[HIDDeviceVersionKey] = 1;
    const auto known = start();
    known->importDeviceTypes({DeviceType::withDictionary(other, 450)}, false);
    EXPECT_EQ(known->deviceTypeCount(), 0) << "it only came along with programming";
    EXPECT_TRUE(known->writeToFileIfNeeded());

    known->updateDeviceType(*device);
    EXPECT_EQ(known->deviceTypeForDevice(*device)->version(), 1);
    EXPECT_FALSE(known->masterDeviceTypeForDevice(*device));
    EXPECT_EQ(known->deviceTypeCount(), 1) << "the user has one";
    EXPECT_TRUE(known->writeToFileIfNeeded());
    EXPECT_EQ(start()->deviceTypeCount(), 1);
    known->updateDeviceType(*device);
    EXPECT_FALSE(known->needsToBeWritten());
}

TEST_F(KnownDevicesControllerTest, LaysTheProgramsOwnTypesOverWhatItLearns)
{
    const QVariantMap builtIn = {{"CoordinatorClass", "LeopardDeviceCoordinator"}};
    const QVariantMap factory{{key_, stored(0x100, builtIn)}};
    const auto device = attach();
    auto known = startWith({{"FactoryDeviceTypes", factory}});
    known->updateDeviceType(*device);
    EXPECT_EQ(known->deviceTypeForDevice(*device)->coordinatorClass, "LeopardDeviceCoordinator");
    EXPECT_EQ(known->deviceTypeForDevice(*device)->elementTypeForTypeID(4)->name(), "Button 1");
    EXPECT_EQ(known->deviceTypeForDevice(*device)->standardElementTypes().size(),
              known->masterDeviceTypeForDevice(*device)->standardElementTypes().size())
        << "also the controls that it does not list";

    QVariantMap unwanted = button;
    unwanted.insert({{"UserHidden", true}, {"UserScroll", false}});
    const QVariantList users{
        stored(0x100, {{"UserDeviceProduct", "Desk"}, {HIDElementCookieKey, QVariantMap{{"4", unwanted}}}})};
    known = startWith({{"FactoryDeviceTypes", factory}, {"UserDeviceTypes", QVariantMap{{key_, users}}}});
    EXPECT_EQ(known->deviceTypeForDevice(*device)->coordinatorClass, "LeopardDeviceCoordinator");
    EXPECT_EQ(known->deviceTypeForDevice(*device)->product(), "Desk");
    const auto control = known->deviceTypeForDevice(*device)->elementTypeForTypeID(4);
    EXPECT_TRUE(control->hidden && !control->scroll);
    EXPECT_EQ(known->deviceTypeForDevice(*device)->elementTypeForTypeID(1000)->className(), "LEDElement")
        << "a light that the keypad does not declare";
}

TEST_F(KnownDevicesControllerTest, AControlKeepsItsIDFromSaveToSave)
{
    QVariantMap odd = button;
    odd.insert(HIDElementCookieKey, -3);
    const QVariantMap saved =
        type(1, {{HIDElementCookieKey, QVariantMap{{"-3", odd}}}})->dictRepresentation();
    EXPECT_EQ(DeviceType::withDictionary(saved, 450)->dictRepresentation(), saved);
}

TEST_F(KnownDevicesControllerTest, ReadsWhatItCan)
{
    const QVariantMap several{{"any key", QVariantList{stored(1), stored(3), "no type", stored(2)}}};
    auto known = startWith({{"UserDeviceTypes", several}, {"MasterDeviceTypes", several}});
    EXPECT_THAT(versions(*known), ElementsAre(2)) << "the last one";
    EXPECT_EQ(known->masterDeviceTypeForDevice(*type(3))->version(), 3);

    LogCapture log;
    known = startWith({{"UserDeviceTypes", several},
                       {"MasterDeviceTypes", "none"},
                       {"ExplicitDeviceTypes", QVariantList{key_ + "#0002"}}});
    EXPECT_TRUE(known->canEditDeviceType(*type(2))) << "what comes after the bad value";
    EXPECT_THAT(versions(*known), ElementsAre(2));
    EXPECT_THAT(log.messages(), ElementsAre("object is not a dictionary"));
    EXPECT_EQ(known->takeFileKeptAside(), path_ + ".damaged");
    EXPECT_FALSE(known->takeFileKeptAside());
    EXPECT_EQ(readPropertyListFile(path_ + ".damaged").value.toMap().value("MasterDeviceTypes"), "none");
    EXPECT_TRUE(known->needsToBeWritten());
}

TEST_F(KnownDevicesControllerTest, KeepsADamagedFileAside)
{
    QFile file(path_);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("bplist00 no more") > 0);
    file.close();
    LogCapture log;
    setProgramRole(ProgramRole::Helper);
    start();
    EXPECT_TRUE(file.exists()) << "the windowless program leaves it alone";
    setProgramRole(ProgramRole::Editor);
    EXPECT_TRUE(start()->writeToFileIfNeeded());
    EXPECT_EQ(readPropertyListFile(path_).state, PropertyListFile::Good);
    EXPECT_THAT(QDir(folder_).entryList({"*.damaged*"}), testing::Not(IsEmpty()));
}

TEST_F(KnownDevicesControllerTest, AFailedWriteIsTriedAgain)
{
    const auto known = start();
    known->useDeviceType(type(1));
    LogCapture log;
    setProgramRole(ProgramRole::Helper);
    EXPECT_FALSE(known->writeToFileIfNeeded());
    setProgramRole(ProgramRole::Editor);
    ASSERT_TRUE(QDir().rename(folder_, folder_ + " away"));
    EXPECT_FALSE(known->writeToFileIfNeeded());
    EXPECT_TRUE(known->needsToBeWritten());
    EXPECT_EQ(log.messages().size(), 2);
    ASSERT_TRUE(QDir().rename(folder_ + " away", folder_));
    EXPECT_TRUE(known->writeToFileIfNeeded());
    EXPECT_THAT(versions(*start()), ElementsAre(1));
}

TEST_F(KnownDevicesControllerTest, TakesOverTheTypesThatWereAmongTheSettings)
{
    PreferenceDomain old("com.halvex.Gantrix4");
    old.setValue("DeviceTypes", QVariantMap{{key_, QVariantList{stored(1)}}});
    ASSERT_TRUE(old.synchronize());
    const auto known = start();
    EXPECT_THAT(versions(*known), ElementsAre(1));
    EXPECT_TRUE(known->writeToFileIfNeeded());
    EXPECT_THAT(versions(*start()), ElementsAre(1));
    EXPECT_FALSE(QFile::exists(folder_ + "/Legacy Settings.plist"));
}

TEST_F(KnownDevicesControllerTest, Imports)
{
    const auto known = start();
    known->importDeviceTypes({type(2, {{"UserDeviceProduct", "Desk"}})}, true);
    EXPECT_EQ(known->deviceTypeForDevice(*type(2))->product(), "Desk");
    EXPECT_EQ(known->deviceTypeCount(), 1);
    known->importDeviceTypes({type(2, {{"UserDeviceManufacturer", "Me"}})}, false);
    EXPECT_EQ(known->deviceTypeForDevice(*type(2))->product(), "Desk");
    EXPECT_EQ(known->deviceTypeForDevice(*type(2))->manufacturer(), "Me");

    // Another version of what is known has the same keys.
    EXPECT_TRUE(known->writeToFileIfNeeded());
    known->importDeviceTypes({type(3)}, false);
    EXPECT_FALSE(known->needsToBeWritten());
    known->importDeviceTypes({type(3, {{"UserDeviceProduct", "Shelf"}})}, true);
    EXPECT_THAT(versions(*known), ElementsAre(2));
    EXPECT_EQ(known->deviceTypeForDevice(*type(2))->product(), "Shelf");
}

TEST_F(KnownDevicesControllerTest, AnImportLeavesTheUsersNamesUnlessItIsOneOfNames)
{
    const auto keyNamed = [](const char *name) {
        QVariantMap key = button;
        key.insert("UserElementName", name);
        return QVariantMap{{HIDElementCookieKey, QVariantMap{{"4", key}}}};
    };
    const QVariantMap noControls{{HIDElementCookieKey, QVariantMap()}};
    const struct {
        const char *own;
        QVariantMap foreign;
        const char *alongWithProgramming;
        const char *byItself;
    } cases[] = {{"Mine", keyNamed("Theirs"), "Mine", "Theirs"},
                 {"", keyNamed("Theirs"), "Theirs", "Theirs"},
                 {"Mine", keyNamed(""), "Mine", "Mine"},
                 {"Mine", noControls, "Mine", "Mine"}};
    for (const auto &each : cases)
        for (const bool byItself : {false, true}) {
            QFile::remove(path_);
            const auto known = start();
            known->useDeviceType(type(2, keyNamed(each.own)));
            known->importDeviceTypes({type(2, each.foreign)}, byItself);
            const auto key = known->deviceTypeForDevice(*type(2))->standardElementTypeForCookie(4);
            ASSERT_TRUE(key) << each.own << byItself;
            EXPECT_EQ(key->userName, byItself ? each.byItself : each.alongWithProgramming);
        }

    // One that came before the device, of its version or another.
    for (const int version : {0, 1}) {
        QFile::remove(path_);
        const auto known = start();
        const auto device = attach();
        QVariantMap foreign = DeviceType::withDevice(*device)->dictRepresentation();
        foreign.insert(
            {{HIDElementCookieKey, QVariantMap()}, {HIDDeviceVersionKey, device->version() + version}});
        known->importDeviceTypes({DeviceType::withDictionary(foreign, 450)}, false);
        known->updateDeviceType(*device);
        EXPECT_EQ(known->deviceTypeForDevice(*device)->standardElementTypeCache().size(),
                  DeviceType::withDevice(*device)->standardElementTypeCache().size());
        keypad_.detach();
        testMachine().settle();
    }
}

TEST_F(KnownDevicesControllerTest, LearnsAPadAnewWhoseKeysItHadOtherwise)
{
    SimulatedHID ofNoModel(testMachine(), HIDModels::truePad(1074)), pad(testMachine(), HIDModels::truePad());
    QVariantMap before = DeviceType::withDevice(*attach(ofNoModel))->dictRepresentation();
    before.insert({{HIDDeviceProductIDKey, 1029}, {"UserDeviceProduct", "Desk"}});
    const auto device = attach(pad);
    const auto present = DeviceType::withDevice(*device);
    present->elementTypeForUsagePage(9, 3, false)->userName = "Fire";
    present->elementTypeForUsagePage(9, 4, false)->hidden = true;
    const auto typeAfter = [&](const QVariantMap &stored) {
        const QVariantMap types{{key_, QVariantList{stored}}};
        const auto known = startWith({{"UserDeviceTypes", types}, {"MasterDeviceTypes", types}});
        known->updateDeviceType(*device);
        return known->deviceTypeForDevice(*device);
    };

    EXPECT_FALSE(typeAfter(before)->elementTypeForUsagePage(9, 75, false));
    EXPECT_TRUE(typeAfter(before)->elementTypeForUsagePage(9, 24, false));
    EXPECT_EQ(typeAfter(before)->product(), "Desk");
    const QVariantMap foreign = renumbered(present->dictRepresentation());
    QVariantMap ofAnotherPad = foreign;
    ofAnotherPad[HIDDeviceVersionKey] = 0x0200;
    for (const QVariantMap &stored : {present->dictRepresentation(), foreign, ofAnotherPad}) {
        const auto type = typeAfter(stored);
        for (const auto &element : device->buttons())
            ASSERT_EQ(type->standardElementTypeForCookie(element->cookie())->usage(), element->usage());
        EXPECT_EQ(type->elementTypeForUsagePage(9, 3, false)->name(), "Fire");
        EXPECT_TRUE(type->elementTypeForUsagePage(9, 4, false)->hidden);
    }
}

TEST_F(KnownDevicesControllerTest, AnImportNamesTheControlsOfAKnownDeviceWhateverTheirNumbers)
{
    const auto device = attach();
    for (const bool byItself : {false, true}) {
        QFile::remove(path_);
        const auto known = start();
        known->updateDeviceType(*device);
        const QVariantMap before = known->deviceTypeForDevice(*device)->dictRepresentation();
        const auto foreign = DeviceType::withDevice(*device);
        foreign->elementTypeForUsagePage(12, 0xE9, false)->userName = "Louder";
        foreign->elementTypeForUsagePage(12, 0xEA, false)->hidden = true;
        known->importDeviceTypes({DeviceType::withDictionary(renumbered(foreign->dictRepresentation()), 450)},
                                 byItself);

        const auto type = known->deviceTypeForDevice(*device);
        EXPECT_EQ(type->elementTypeForUsagePage(12, 0xE9, false)->userName, "Louder");
        EXPECT_EQ(type->elementTypeForUsagePage(12, 0xEA, false)->hidden, byItself);
        type->elementTypeForUsagePage(12, 0xE9, false)->userName.clear();
        type->elementTypeForUsagePage(12, 0xEA, false)->hidden = false;
        EXPECT_EQ(type->dictRepresentation(), before);
    }
}

TEST_F(KnownDevicesControllerTest, DeletesUndoably)
{
    const auto undo = CorvaneUndoManager::currentUndoManager();
    const auto known = start();
    const auto device = attach();
    known->updateDeviceType(*device);
    const auto type = known->deviceTypeForDevice(*device);
    std::vector<QVariant> announced;
    Observations observations;
    observations.observe(DeviceTypesControllerDidDeleteDeviceTypeNotification,
                         [&](const Notification &notification) {
                             announced.push_back(notification.info.value(DeviceTypesControllerDeviceTypeKey));
                         });

    known->doDeleteDeviceType(type, true);
    testMachine().settle();
    EXPECT_THAT(versions(*known), IsEmpty());
    EXPECT_TRUE(known->masterDeviceTypeForDevice(*device)) << "it is attached";
    undo->undo();
    EXPECT_EQ(known->deviceTypeForDevice(*device), type);
    EXPECT_THAT(announced, ElementsAre(QVariant::fromValue(type), QVariant::fromValue(type)));

    keypad_.detach();
    testMachine().settle();
    known->doDeleteDeviceType(type, true);
    testMachine().settle();
    EXPECT_FALSE(known->deviceTypeForDevice(*device));
    undo->undo();
    EXPECT_EQ(known->deviceTypeForDevice(*device), type);
    EXPECT_FALSE(known->masterDeviceTypeForDevice(*device));
}

TEST_F(KnownDevicesControllerTest, GivesVirtualDevicesTheirTypeWithANewSerialNumber)
{
    const auto known =
        startWith({{"MasterDeviceTypes", QVariantMap{{"mouse", stored(1, virtualMouse("FF"))}}}});
    known->duplicateVirtualMasterDeviceTypeWithSerialNumber("F", "A1");
    EXPECT_FALSE(known->deviceTypeForDevice(*type(1, virtualMouse("A1"))));
    known->duplicateVirtualMasterDeviceTypeWithSerialNumber("FF", "A1");
    EXPECT_EQ(known->deviceTypeForDevice(*type(1, virtualMouse("A1")))->serialNumber(), "A1");
    LogCapture log;
    known->duplicateVirtualMasterDeviceTypeWithSerialNumber("FF", "A1");
    EXPECT_THAT(log.messages(), ElementsAre("newKey == ((void *)0) failed"));
}

TEST(DeviceTypesController, NamesKindsOfDevices)
{
    struct Case {
        QVariantMap device;
        const char *key;
        const char *versionedKey;
    };
    const Case cases[] = {
        {{{HIDDeviceSerialNumberKey, "7"}}, "1523:1029:12:1", "1523:1029:12:1#0104"},
        {{{HIDDeviceVersionKey, 0x1ABCD}}, "1523:1029:12:1", "1523:1029:12:1#1ABCD"},
        {virtualMouse("FF"), "0:0:1:2:FF", "0:0:1:2:FF"},
        {virtualMouse(""), "0:0:1:2", "0:0:1:2#0104"},
    };
    for (const Case &one : cases) {
        const auto device = type(0x104, one.device);
        EXPECT_EQ(DeviceTypesController::keyStringForDevice(*device), one.key);
        EXPECT_EQ(DeviceTypesController::keyStringForDevice(*device, true), one.versionedKey);
    }
}

TEST(DeviceTypesController, ChoosesAVersion)
{
    struct Case {
        std::vector<int> versions;
        int version;
        quint32 choice;
        bool isMatchThere;
    };
    for (const Case &one : {Case{{2, 1}, 1, 2, true}, {{1, 2}, 1, 1, true}, {{1, 3}, 2, 3, false}}) {
        DeviceTypesController types;
        for (const int version : one.versions)
            types.useDeviceType(type(version));
        EXPECT_EQ(types.deviceTypeForDevice(*type(one.version))->version(), one.choice);
        EXPECT_EQ(types.deviceTypeForDevice(*type(one.version), true, false) != nullptr, one.isMatchThere);
    }
}

TEST(DeviceTypesController, TellsControlsOfOneNameApart)
{
    QVariantMap first = button, second = button;
    first.insert({{HIDElementCookieKey, 4}, {"UserElementName", "Undo"}});
    second.insert({{HIDElementCookieKey, 5}, {HIDElementUsageKey, 2}, {"UserElementName", "Undo"}});
    DeviceTypesController types;
    types.useDeviceType(type(1, {{HIDElementCookieKey, QVariantMap{{"4", first}, {"5", second}}}}));
    const auto cookieOf = [&](quint32 cookie, const QString &name) {
        const auto device = std::make_shared<HIDDeviceAttributes>(type(1)->fields());
        HIDElementFields control;
        control.cookie = cookie;
        control.name = name;
        const auto found =
            types.bestElementTypeForElementAttributes(HIDElementAttributes(control, device), true);
        return found ? found->cookie() : 0;
    };
    EXPECT_EQ(cookieOf(4, "Undo"), 4);
    EXPECT_EQ(cookieOf(5, "Undo"), 5);
    EXPECT_EQ(cookieOf(6, "Undo"), 4) << "as another version numbers it";
}

TEST(DeviceTypesController, KnowsObsoleteTypes)
{
    const auto mouse = [](const QString &title) {
        return type(1, {{HIDDeviceVendorIDKey, 4152},
                        {HIDDeviceProductIDKey, 1911},
                        {HIDDeviceUsagePageKey, 1},
                        {HIDDeviceUsageKey, 2},
                        {"UserTitle", title}});
    };
    const auto keypad = [](int controls, bool areSeveral) {
        QVariantMap buttons;
        for (int cookie = 1; cookie <= controls; ++cookie) {
            QVariantMap one = button;
            one[HIDElementCookieKey] = cookie;
            buttons[QString::number(cookie)] = one;
        }
        return type(1, {{HIDDeviceVendorIDKey, 5426},
                        {HIDDeviceProductIDKey, 275},
                        {HIDDeviceUsagePageKey, 1},
                        {HIDDeviceUsageKey, 6},
                        {"MultipleIndicies", areSeveral},
                        {HIDElementCookieKey, buttons}});
    };
    const auto isObsolete = [](const auto &type) {
        return DeviceTypesController::isObsoleteDeviceType(*type);
    };
    EXPECT_FALSE(isObsolete(mouse("<Automatic>")));
    EXPECT_TRUE(isObsolete(mouse("Halvex (2008-11-09)")));
    EXPECT_FALSE(isObsolete(mouse("Halvex (2008-11-10)")));
    EXPECT_FALSE(isObsolete(mouse("Mine")));
    EXPECT_FALSE(isObsolete(keypad(300, false)));
    EXPECT_TRUE(isObsolete(keypad(301, false)));
    EXPECT_TRUE(isObsolete(keypad(1, true)));

    DeviceTypesController types;
    types.addDeviceType(keypad(1, true));
    EXPECT_TRUE(types.deviceTypes().empty());
}

TEST(DeviceTypesController, ListsEditableTypesByName)
{
    DeviceTypesController types;
    const auto add = [&](const char *product, int usage, int productID, int vendorID = 1523) {
        types.useDeviceType(type(productID, {{HIDDeviceProductKey, product},
                                             {HIDDeviceVendorIDKey, vendorID},
                                             {HIDDeviceProductIDKey, productID},
                                             {HIDDeviceUsagePageKey, 1},
                                             {HIDDeviceUsageKey, usage}}));
    };
    add("pedal", 2, 1);
    add("Pad", 2, 3);
    add("pad", 2, 2);
    add("PAD", 4, 9);
    add("Another", 2, 5, 1524);
    std::vector<quint32> productIDs;
    for (const DeviceTypeVersions &versions : types.deviceTypesByStandardName())
        productIDs.push_back(versions.front()->productID());
    EXPECT_THAT(productIDs, ElementsAre(9, 2, 3, 1)) << "a joystick comes before a mouse";
}

} // namespace

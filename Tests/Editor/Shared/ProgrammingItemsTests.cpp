#include "Editor/Shared/ItemTree.h"

#include "Basics/ProgramRole.h"
#include "Devices/Types/DeviceType.h"
#include "Editor/Transfer/ExportFile.h"
#include "Editor/Transfer/ItemTransfer.h"
#include "Editor/Workspace/GroupBackground.h"
#include "Platform/Folders.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Configurations/ControllerPage.h"
#include "Programming/Output/PropertyElement.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/VirtualDevices/VirtualDeviceKinds.h"
#include "Simulator/Scenario.h"
#include "Support/Programming.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"

using namespace Platform;
using namespace ProgrammingItems;

using ItemEdits = ItemTree;

TEST_F(ItemEdits, NewAndPastedItemsGoWhereTheSelectionIs)
{
    const struct {
        const char *selected, *forNew, *forPaste;
    } cases[] = {{"", "", ""},       {"a1", "A", "A"},  {"B", "B", "B"},  {"a1,a2", "A", "A"},
                 {"b1,a1", "A", ""}, {"a1,B", "A", ""}, {"a1,C", "", ""}, {"p", "", ""}};
    for (const auto &each : cases) {
        EXPECT_EQ(parentForNewElement(items(each.selected)), group(each.forNew)) << each.selected;
        EXPECT_EQ(parentForPaste(items(each.selected), root), group(each.forPaste)) << each.selected;
    }
}

TEST_F(ItemEdits, ANewItemGetsTheFirstFreeNumber)
{
    for (const char *title : {"New Group 1", "new group 2", "New Group 4"})
        add<ElementPage>(*group("C"), title);
    EXPECT_EQ(createGroup(*group("C"))->title(), "New Group 3");
    EXPECT_EQ(createPage(*group("C"))->title(), "New Page 1");
}

TEST_F(ItemEdits, AMoveIsOneStepOfUndo)
{
    const struct {
        const char *moved, *target;
        std::optional<size_t> index;
        const char *result; ///< none when nothing happens
    } cases[] = {
        {"a1", "A", 3, "A[a2,a3,a1,B[b1]],C[c1],p"},
        {"a3", "A", 0, "A[a3,a1,a2,B[b1]],C[c1],p"},
        {"a1,a2,p", "A", 3, "A[a3,a1,a2,p,B[b1]],C[c1]"},
        {"B,b1,c1", "", {}, "A[a1,a2,a3],C[],p,B[b1],c1"},
        {"C", "B", 0, "A[a1,a2,a3,B[C[c1],b1]],p"},
        {"a2", "A", 2, nullptr},
        {"A", "A", 1, nullptr},
        {"p,A", "B", {}, nullptr},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.moved);
        EXPECT_EQ(moveItems(items(each.moved), *group(each.target), each.index), each.result != nullptr);
        EXPECT_EQ(shape(), each.result ? each.result : start);
        EXPECT_EQ(undoManager->dirty(), each.result != nullptr);
        if (each.result)
            undo();
        EXPECT_EQ(shape(), start);
        for (const Item &kept : root->allDescendants())
            EXPECT_TRUE(kept->isEnabled() &&
                        root->currentElementController()->elementForIdentifier(kept->identifier(), true));
    }
}

TEST_F(ItemEdits, DeletingTellsOfAllThatWentAndUndoBringsItBackRunning)
{
    Items deleted;
    Observations observations;
    observations.observe(ElementCollectionDeleted, [&](const Notification &notification) {
        deleted = notification.info[ElementCollectionDeletedElementsKey].value<Items>();
    });
    item("c1")->disable();
    deleteItems(items("a2,A,c1,p"));
    EXPECT_EQ(shape(), "C[]");
    EXPECT_EQ(shapeOf(deleted, false), "A,c1,p,a1,a2,a3,B,b1");
    undo();
    EXPECT_EQ(shape(), "A[a1,a2,a3,B[b1]],C[-c1],p");
    EXPECT_TRUE(item("b1")->isEnabled());
}

class DeletingAPage : public testing::TestWithParam<const char *>
{
};

INSTANTIATE_TEST_SUITE_P(, DeletingAPage,
                         testing::Values(R"("True Action"=Enable "False Action"=Disable)",
                                         R"("True Action"=Toggle "False Action"=Toggle)"));

TEST_P(DeletingAPage, SwitchesOffTheLayerThatItsKeyHoldsOn)
{
    Scenario scenario(testMachine());
    scenario.performAll(
        QString(R"(device pad 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0
page Keys
block key Button control=pad:9/1
block on Property Target="256" %1
wire key>on
page Layer Identifier="256" Enabled=0
start
plug pad
set pad 9/1 1)")
            .arg(GetParam()));
    const auto root = RootGroup::defaultRootGroup();
    const Items pages = root->children();
    EXPECT_TRUE(pages[1]->isEnabled());
    setProgramRole(ProgramRole::Editor);
    UndoStep::begin();
    deleteItems({pages[0]});
    testMachine().settle();
    EXPECT_FALSE(pages[1]->isEnabled());
    const auto undoManager = CorvaneUndoManager::currentUndoManager();
    undoManager->undo();
    testMachine().settle();
    EXPECT_TRUE(pages[1]->isEnabled());
    undoManager->redo();
    EXPECT_FALSE(pages[1]->isEnabled());

    // Nor does the layer's own page come back on when the key is up by then.
    const auto isOnAfterReleaseAndUndo = [&] {
        scenario.perform("set pad 9/1 0");
        undoManager->undo();
        testMachine().settle();
        return pages[1]->isEnabled();
    };
    undoManager->undo();
    testMachine().settle();
    UndoStep::begin();
    deleteItems({pages[1]});
    EXPECT_FALSE(isOnAfterReleaseAndUndo());
    scenario.perform("set pad 9/1 1");
    undoManager->redo();
    EXPECT_FALSE(isOnAfterReleaseAndUndo());
    scenario.perform("stop");
    root->tearDown();
}

TEST(DeletingAMode, IsUndoneWithTheModeOn)
{
    Scenario scenario(testMachine());
    scenario.performAll(R"(device pad 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0
page Switch
block key Button control=pad:9/1
block first Property Target="256" "True Action"=Toggle
block second Property Target="512" "True Action"=Toggle
wire key>first>second
page Browsing Identifier="256"
page Music Identifier="512" Enabled=0
start
plug pad)");
    const auto root = RootGroup::defaultRootGroup();
    const Items pages = root->children();
    const auto modeAfter = [&](const char *steps) {
        scenario.performAll(steps);
        testMachine().settle();
        return std::pair(pages[1]->isEnabled(), pages[2]->isEnabled());
    };
    constexpr auto press = "set pad 9/1 1\nset pad 9/1 0";
    constexpr std::pair browsing(true, false), music(false, true);
    EXPECT_EQ(modeAfter(press), music);
    setProgramRole(ProgramRole::Editor);
    UndoStep::begin();
    deleteItems({pages[2]});
    testMachine().settle();
    CorvaneUndoManager::currentUndoManager()->undo();
    EXPECT_EQ(modeAfter(""), music);
    EXPECT_EQ(modeAfter(press), browsing);
    scenario.perform("stop");
    root->tearDown();
}

TEST(MovingAPage, LeavesItsLightsOn)
{
    Scenario scenario(testMachine());
    scenario.performAll(R"(device pad 05F3:0405 Maker Pad 05010907A101 0508094B 150025019501 7508 9102 C0
device keys 05F3:0001 Maker Keys 05010907A101 0509190129081500250175019508 8102 C0
page Lit
block key Button control=keys:9/1
block mode Toggle
block light LightEmittingDiode control=pad:8/75
wire key>mode>light
group Mail ProcessInfo={"Processes":[{"Path":"/usr/bin/mail","Layer":1}]}
end
launch /usr/bin/mail
launch /usr/bin/other
start
plug pad
plug keys
set keys 9/1 1
set keys 9/1 0)");
    EXPECT_TRUE(scenario.takeOutput().join(' ').endsWith("pad output 01"));
    const auto root = RootGroup::defaultRootGroup();
    const Items all = root->children();
    setProgramRole(ProgramRole::Editor);
    UndoStep::begin();
    moveItems({all[0]}, *as<ElementGroup>(all[1]), {});
    testMachine().settle();
    EXPECT_EQ(scenario.takeOutput(), QStringList());
    CorvaneUndoManager::currentUndoManager()->undo();
    testMachine().settle();
    EXPECT_FALSE(scenario.takeOutput().join(' ').contains("output 00"));
    UndoStep::begin();
    deleteItems({all[0]});
    testMachine().settle();
    EXPECT_TRUE(scenario.takeOutput().join(' ').endsWith("pad output 00"));
    scenario.perform("stop");
    root->tearDown();
}

TEST_F(ItemEdits, AnItemEnabledInADisabledGroupWaitsForIt)
{
    setEnabled(items("A,a1"), false);
    setEnabled(items("a1,a2"), true);
    EXPECT_EQ(item("a1")->enabledState(), EnabledState::Inactive);
    setEnabled(items("A"), true);
    EXPECT_TRUE(item("a1")->isEnabled());
}

TEST_F(ItemEdits, EveryPasteMakesItemsOfItsOwn)
{
    ItemTransfer::copyToClipboard(items("B,b1"));
    pasteCollectionArray(ItemTransfer::archiveOnClipboard(), *group("C"));
    pasteCollectionArray(ItemTransfer::archiveOnClipboard(), *group("C"));
    EXPECT_EQ(shape(), "A[a1,a2,a3,B[b1]],C[c1,B[b1],B[b1]],p");
    for (const Item &each : root->allDescendants()) {
        EXPECT_EQ(root->currentElementController()->elementForIdentifier(each->identifier(), true), each);
        EXPECT_FALSE(each->pasted());
    }
}

TEST_F(ItemEdits, WhatWasCutIsTheSameWhenItIsPastedForTheFirstTime)
{
    const auto page = as<ElementPage>(item("p"));
    page->doAddChildren({ActionElement::actionElementWithDictionary(
        PropertyElement::defaultDictionaryWithCollection(*item("B")))});
    const auto &block = *as<PropertyElement>(page->children().at(0));
    ItemTransfer::copyToClipboard(items("B"), ItemTransfer::Cut);
    deleteItems(items("B"));
    EXPECT_FALSE(block.targetCollection());
    for (int time = 0; time < 2; ++time)
        pasteCollectionArray(ItemTransfer::archiveOnClipboard(), *group("C"),
                             ItemTransfer::clipboardHasCutItems());
    EXPECT_EQ(shape(), "A[a1,a2,a3],C[c1,B[b1],B[b1]],p");
    EXPECT_EQ(block.targetCollection(), group("C")->childAtIndex(1));
    for (const Item &each : root->allDescendants())
        EXPECT_EQ(root->currentElementController()->elementForIdentifier(each->identifier(), true), each);
    ItemTransfer::copyToClipboard(items("B"));
    EXPECT_FALSE(ItemTransfer::clipboardHasCutItems());
}

TEST_F(ItemEdits, ADragBringsOnlyItemsOfTheProgramming)
{
    TestDocument document;
    root->buildPages({document.page({{"block", "Toggle"}})});
    const QVariant good = QString::number(item("p")->identifier());
    const QVariantList mixed{document.identifier("block"), QString::number(root->identifier()), "7",
                             QVariantMap(), good};
    const std::pair<QByteArray, const char *> cases[] = {
        {*dataFromPropertyList(mixed), "p"}, {*dataFromPropertyList(good), ""}, {"bplist00 and no more", ""}};
    for (const auto &[bytes, titles] : cases) {
        QMimeData data;
        data.setData(ElementCollectionIdentifiersPboardType, bytes);
        data.setData(ControllerPageAttributesPboardType, bytes);
        EXPECT_EQ(ItemTransfer::draggedItems(data), items(titles));
        EXPECT_FALSE(ItemTransfer::configurationFrom(data));
    }
}

TEST(TileGrid, OneRowSpreadsOutAndANarrowViewKeepsAColumn)
{
    EXPECT_EQ((TileGrid{3, 960}.frameOfTile(2).topLeft()), QPoint(685, 0));
    EXPECT_EQ((TileGrid{5, 960}.frameOfTile(4).topLeft()), QPoint(5, 244));
    EXPECT_EQ((TileGrid{3, 100}.height()), 3 * 244);
}

namespace
{

class Export : public ItemTree
{
protected:
    std::optional<ExportFile::Import> import(const QVariant &content) const
    {
        const QString path = Folders::home() + "/Shared.gantx";
        EXPECT_TRUE(writePropertyListFile(path, content));
        return ExportFile::read(path);
    }

    static QString titlesIn(const QVariantMap &content)
    {
        QStringList titles;
        for (const QVariant &each : content["Collection"].toList())
            titles << each.toMap().value("ScratchpadTitle").toString();
        return titles.join(',');
    }
};

} // namespace

TEST_F(Export, WhatWasExportedComesBackDisabledAndWithNewIdentifiers)
{
    const QVariantMap content = ExportFile::contentOf(items("B,b1,p"), "For friends");
    EXPECT_EQ(content.keys(), (QStringList{"Collection", "ProgrammingInfo"}));
    EXPECT_EQ(titlesIn(content), "B,p");
    EXPECT_TRUE(ExportFile::contentOf({}, "Nothing").isEmpty());

    for (int time = 0; time < 2; ++time) {
        const auto imported = import(content);
        ASSERT_TRUE(imported);
        EXPECT_EQ(imported->programmingDescription, "For friends");
        EXPECT_EQ(shapeOf(importProgramming(*imported->rootGroup)), "-Imported from 'Shared.gantx'[B[b1],p]");
    }
    for (const Item &each : root->allDescendants())
        EXPECT_EQ(root->currentElementController()->elementForIdentifier(each->identifier(), true), each);
    undo();
    EXPECT_EQ(shape(), start);
}

TEST_F(Export, AnImportedModifierGatesOnlyWhatCameWithIt)
{
    TestDocument document;
    const QVariantList gated{document.identifier("own"), document.identifier("elsewhere")};
    root->buildPages(
        {document.page(
             {{"own", "TestGated"}, {"shift", "Modifier", {{"Name", "Shift"}, {"Active When True", gated}}}}),
         document.page({{"elsewhere", "TestGated"}})});
    const auto imported = import(ExportFile::contentOf({root->childAtIndex(3)}, {}));
    importProgramming(*imported->rootGroup);
    const auto copies = root->allDescendantsOfKind<ActionElement>();
    ASSERT_EQ(copies.size(), 5u);
    const auto &shift = *as<ModifierElement>(copies[4]);
    EXPECT_EQ(shift.activeStateOfElements({copies[3]}), 2);
    EXPECT_EQ(shift.activeStateOfElements({copies[0], copies[2]}), 1);
    EXPECT_FALSE(shift.pasted());
}

TEST_F(Export, WhatItemsDependOnGoesWithThemOnce)
{
    struct Dependent : ElementPage {
        ExportDependencies exportDependencies() const override { return needs; }
        ExportDependencies needs;
    };
    const auto mouse = std::make_shared<VirtualMouse>();
    group("C")->doAddChildren({mouse});
    const quint64 used = root->sharedValueController().doAddValueWithName("Used");
    const quint64 other = root->sharedValueController().doAddValueWithName("Other");
    const auto inUse = root->sharedValueController().addValueChangeObserver(used, [](auto...) {});
    const auto otherInUse = root->sharedValueController().addValueChangeObserver(other, [](auto...) {});
    ExportDependencies &needs = add<Dependent>(*group("A"), "needy").needs;
    needs.virtualDevices = {mouse};
    needs.sharedValueIdentifiers = {used};
    SimulatedHID keyboard(testMachine(), HIDModels::keyboard());
    group("B")->doAddChildren(
        {ControllerPage::controllerPageWithDevice(*Sources::attach(keyboard)->device())});

    EXPECT_EQ(titlesIn(ExportFile::contentOf(items("A,C"), {})), "A,C");
    const QVariantMap content = ExportFile::contentOf(items("A"), {});
    EXPECT_EQ(titlesIn(content), "A,New Virtual Mouse");

    const auto imported = import(content);
    ASSERT_EQ(imported->deviceTypes.size(), 1u);
    EXPECT_TRUE(imported->deviceTypeName.endsWith(imported->deviceTypes[0]->product()));
    const auto values = imported->rootGroup->sharedValueController().sharedValues();
    ASSERT_EQ(values.size(), 1u);
    EXPECT_NE(values[0]->identifier(), used);
    importProgramming(*imported->rootGroup);
    EXPECT_EQ(root->sharedValueController().nameForIdentifier(values[0]->identifier()), "Used");
}

TEST_F(Export, OlderAndDamagedFilesGiveWhatCanBeUsed)
{
    const auto entry = [](const QVariant &title, const QString &kind, const QVariant &content) {
        return QVariantMap{
            {"ScratchpadTitle", title}, {"ScratchpadPboardType", kind}, {"ScratchpadContent", content}};
    };
    const QString collections = ElementCollectionsArchivedElementPboardType;
    const QString devices = "VirtualDeviceArchivedDeviceArrayPboardType";
    const QVariantList page{item("p")->dictRepresentation()};
    const auto known = std::make_shared<VirtualMouse>();
    root->doAddChildren({known});
    const QVariantList knownAndNew{known->dictRepresentation(),
                                   std::make_shared<VirtualJoystick>()->dictRepresentation()};

    const std::pair<QVariant, const char *> cases[] = {
        {QVariantList{entry("p", collections, page), entry(7, collections, page), entry("p", "Other", page),
                      3},
         "p"},
        {QVariantList{entry("Devices", devices, knownAndNew)}, "New Virtual Joystick"},
        {QVariantMap{{"Collection", QVariantList{"text", entry("", "", 1), entry("", "", page)}},
                     {"Later", 1}},
         "p"},
        {QVariantMap{{"Collection", "text"}, {"DeviceType", 2}, {"SharedValue", 3}, {"ProgrammingInfo", 4}},
         ""},
    };
    for (const auto &[content, titles] : cases) {
        const auto imported = import(content);
        ASSERT_TRUE(imported);
        EXPECT_EQ(shapeOf(as<ElementGroup>(imported->rootGroup->childAtIndex(0))->children()), titles);
        EXPECT_EQ(importProgramming(*imported->rootGroup).empty(), *titles == 0);
    }
    EXPECT_FALSE(import("text"));
}

TEST(ExportFile, ATitleGivesAFileNameAndNoMore)
{
    const std::pair<QString, QString> cases[] = {
        {"Media Keys", "Media Keys"},  {"../../.config/x", "config x"},
        {"/etc/passwd", "etc passwd"}, {"~/a\nb", "a b"},
        {"..", "Gantrix Data"},        {QString(300, 'x'), QString(80, 'x')}};
    for (const auto &[title, name] : cases)
        EXPECT_EQ(ExportFile::fileNameFor(title), name + ".gantx");
}

#include "Editor/Workspace/Panes/PaneWindow.h"

#include "Basics/ProductFolder.h"
#include "Editor/Palette/PaletteList.h"
#include "Editor/Palette/PaletteWindowController.h"

#include <QCheckBox>
#include <QTreeWidget>

using namespace Platform;

namespace
{

class DeviceTypePane : public PaneWindow
{
protected:
    DeviceTypePane() { chooseTypes({0}); }

    QTreeWidget &table() const { return named<QTreeWidget>(pane(), "Controls"); }
    QCheckBox &box(const QString &title) const { return named<QCheckBox>(pane(), title); }
    std::shared_ptr<ElementType> control(quint32 page, quint32 usage) const
    {
        return Sources::elementTypeOf(*source, page, usage);
    }
    QTreeWidgetItem &rowOf(quint32 page, quint32 usage) const
    {
        return *table().findItems(control(page, usage)->standardName(), Qt::MatchExactly).at(0);
    }
    bool isFollowed(SimulatedHID &device, quint32 page, quint32 usage, qint32 value) const
    {
        table().clearSelection();
        device.set(page, usage, value);
        settle();
        return rowOf(page, usage).isSelected();
    }
    void enter(const QString &field, const QString &text) const
    {
        type(field, text);
        QTest::keyClick(&named<QLineEdit>(pane(), field), Qt::Key_Return);
        settle();
    }

    static constexpr auto follow = "Select the Control Being Used";
    SimulatedHID pad{testMachine(), padNamed("Pad")};
    const std::shared_ptr<HIDActivitySource> source = attach(pad);
};

} // namespace

TEST_F(DeviceTypePane, FollowsTheDevicesOfItsTypeOnly)
{
    EXPECT_FALSE(isFollowed(pad, 9, 1, 1));
    click(follow);
    EXPECT_TRUE(isFollowed(pad, 9, 1, 0));
    EXPECT_TRUE(isFollowed(pad, 1, 0x30, 100));
    EXPECT_FALSE(isFollowed(pad, 1, 0x30, 125));
    EXPECT_TRUE(isFollowed(pad, 1, 0x30, 126));
    EXPECT_FALSE(isFollowed(pad, 1, 0x30, 0));

    SimulatedHID twin(testMachine(), padNamed("Pad")), other(testMachine(), padNamed("Zed"));
    attach(twin);
    attach(other);
    EXPECT_FALSE(isFollowed(other, 9, 2, 1));
    EXPECT_TRUE(isFollowed(twin, 9, 2, 1));
    twin.detach();
    settle();
    EXPECT_TRUE(isFollowed(pad, 9, 3, 1));

    QTest::keyClick(&table(), Qt::Key_Down);
    EXPECT_TRUE(rowOf(9, 3).isSelected()) << "the pad may be typing";
    QWidget otherWindow;
    otherWindow.show();
    otherWindow.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&otherWindow));
    EXPECT_TRUE(box(follow).isChecked());
    view.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
    const auto editName = [&] {
        table().editItem(table().currentItem(), 1);
        EXPECT_TRUE(table().isAncestorOf(QApplication::focusWidget()));
    };
    editName();
    enter("Custom Name", "Fire");
    EXPECT_EQ(control(9, 3)->userName, "Fire");
    EXPECT_TRUE(isFollowed(pad, 9, 4, 1)) << "the next one can be named";
    editName();
    named(pane(), "Device Name").setFocus();
    EXPECT_FALSE(isFollowed(pad, 9, 5, 1));
}

TEST_F(DeviceTypePane, NamesGoToTheControlsThatAreUsedOneAfterAnother)
{
    control(9, 3)->userName = "Third";
    auto &name = named<QLineEdit>(pane(), "Control Name");
    control(9, 1)->userName = "First";
    click(follow);
    for (const quint32 button : {1, 2, 3, 4}) {
        for (const int value : {1, 0}) {
            pad.set(9, button, value);
            settle();
        }
        for (const char key : "+ Key " + std::to_string(button))
            QTest::keyClick(QApplication::focusWidget(), key);
        if (button > 1)
            QTest::keyClick(&name, button == 2 ? Qt::Key_Return : Qt::Key_Tab);
    }
    settle();
    EXPECT_EQ(rowOf(9, 4).text(1), "+ Key 4");
    QTest::keyClick(&name, Qt::Key_Backtab);
    EXPECT_FALSE(name.hasFocus());
    named(pane(), "Device Name").setFocus();
    EXPECT_FALSE(isFollowed(pad, 9, 5, 1));
    for (const quint32 button : {1, 2, 3, 4})
        EXPECT_EQ(control(9, button)->userName, "+ Key " + QString::number(button));

    // What a keyboard's keys type would become the name.
    SimulatedHID keys(testMachine(), padNamed("Keys", HIDModels::keyboard()));
    attach(keys);
    chooseTypes({0});
    table().setCurrentItem(table().topLevelItem(0));
    click(follow);
    named(pane(), "Control Name").setFocus();
    EXPECT_FALSE(box(follow).isChecked());
}

TEST_F(DeviceTypePane, NamesAreTakenWhenTheyAreDoneAndOnlyWhereTheyDiffer)
{
    makeApplicationSupportFolder();
    ASSERT_TRUE(known.writeToFileIfNeeded());
    enter("Manufacturer", "A.B. Tools");
    EXPECT_FALSE(known.needsToBeWritten());
    EXPECT_EQ(named<QLineEdit>(pane(), "Manufacturer").text(), "");
    enter("Device Name", "Left Hand");
    EXPECT_EQ(source->name(), "Left Hand");
    EXPECT_TRUE(known.needsToBeWritten());

    // A row that comes above it, in the middle of the typing.
    control(9, 1)->doubtful = true;
    pane().refreshViews();
    table().setCurrentItem(&rowOf(9, 3));
    type("Control Name", "Fi");
    pad.set(9, 1, 1);
    settle();
    EXPECT_FALSE(rowOf(9, 1).isSelected());
    QTest::keyClicks(&named(pane(), "Control Name"), "re");
    table().setCurrentItem(&rowOf(9, 4));
    settle();
    EXPECT_EQ(control(9, 3)->name(), "Fire");
    EXPECT_EQ(rowOf(9, 3).text(1), "Fire");
    EXPECT_EQ(control(9, 4)->userName, "");

    QList<QPixmap> pictures;
    addPictures(pictures);
    saveSheet("device-type", pictures);
    type("Control Name", "Jump");
    chooseTypes({});
    EXPECT_EQ(control(9, 4)->name(), "Jump");
    EXPECT_FALSE(undoManager->canUndo());
}

TEST_F(DeviceTypePane, SeveralControlsAreChangedWhereItSuitsThem)
{
    SimulatedHID keys(testMachine(), padNamed("Keys", HIDModels::keyboard()));
    const auto withLights = attach(keys);
    const auto light = Sources::elementTypeOf(*withLights, 8, 4),
               key = Sources::elementTypeOf(*withLights, 7, 0xE0);
    key->doubtful = light->doubtful = false;
    key->hidden = true;
    light->hidden = false;
    chooseTypes({0});
    for (const auto &each : {light, key})
        table().findItems(each->standardName(), Qt::MatchExactly).at(0)->setSelected(true);
    EXPECT_EQ(box("Show Control in Palette").checkState(), Qt::PartiallyChecked);
    EXPECT_FALSE(named(pane(), "Control Name").isEnabled());

    click("Show Control in Palette");
    EXPECT_FALSE(key->hidden);
    click("Scroll Palette to Control");
    EXPECT_EQ(std::pair(key->scroll, light->scroll), std::pair(false, true));
    choose("Behavior", "Axis");
    EXPECT_EQ(key->className() + light->className(), "AxisElementLEDElement");
    EXPECT_EQ(named<QComboBox>(pane(), "Behavior").currentIndex(), -1);
    choose("Behavior", "Standard");
    EXPECT_EQ(key->className(), "ButtonElement");
}

TEST_F(DeviceTypePane, ListsControlsButNoSettingsOfTheDevice)
{
    SimulatedHID keys(testMachine(), HIDModels::truePad(1227, 36));
    attach(keys);
    chooseTypes({1});
    EXPECT_EQ(table().topLevelItem(0)->text(0), "Button 1");
}

TEST_F(DeviceTypePane, TheLightsOfARealPadAreNamedLikeItsKeys)
{
    HIDModel model = HIDModels::truePad();
    model.product = "Keys";
    SimulatedHID keys(testMachine(), model);
    const auto type = known.deviceTypeForDevice(*attach(keys)->device());
    chooseTypes({0});
    const auto controls = type->listedElementTypes();
    ASSERT_EQ(table().topLevelItemCount(), std::ssize(controls));
    const size_t written = keys.written().size();
    click(follow);
    keys.set(9, 7, 1);
    settle();
    ASSERT_EQ(table().selectedItems().size(), 1);
    EXPECT_EQ(table().currentItem()->text(0), "Button 7");
    EXPECT_EQ(keys.written().size(), written) << "following leaves the lights alone";

    // Each by itself, though many lights share a usage.
    int lights = 0;
    for (int row = 0; const auto &each : controls) {
        QTreeWidgetItem *item = table().topLevelItem(row++);
        if (each->className() != "LEDElement" || ++lights % 10)
            continue;
        table().setCurrentItem(item);
        enter("Control Name", QString::number(row));
        EXPECT_EQ(each->name(), QString::number(row));
    }
    EXPECT_GE(lights, 48);
    EXPECT_EQ(std::ranges::count_if(controls, [](const auto &each) { return !each->userName.isEmpty(); }),
              lights / 10);
    QList<QPixmap> pictures;
    addPictures(pictures);
    saveSheet("real-pad", pictures);
}

TEST_F(DeviceTypePane, ThePaletteShowsNamesAndDropsWhatIsHidden)
{
    PaletteWindowController palette(nullptr);
    palette.show();
    settle();
    view.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
    const auto offers = [&](const QString &name) {
        return !named<PaletteList>(palette, "Controls").findItems(name, Qt::MatchExactly).empty();
    };
    table().setCurrentItem(&rowOf(9, 2), 1);
    table().editItem(&rowOf(9, 2), 1);
    enter("Custom Name", "Fire");
    EXPECT_TRUE(offers("Fire"));
    click("Show Control in Palette");
    EXPECT_FALSE(offers("Fire"));
    click("Show Device in Palette");
    EXPECT_EQ(named<PaletteList>(palette, "Sources").count(), 0);
}

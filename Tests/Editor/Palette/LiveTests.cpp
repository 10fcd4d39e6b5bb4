#include "Editor/TwoPads.h"

#include "Devices/Types/KnownDevicesController.h"
#include "Editor/Forms/FormTrial.h"
#include "Editor/Palette/PaletteList.h"
#include "Editor/Palette/PaletteRows.h"
#include "Editor/Palette/PaletteWindowController.h"
#include "Kit/Look.h"
#include "Support/Windows.h"

#include <QDialog>
#include <QPushButton>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

constexpr int sourcesTag = 1, liveTag = 10;

class Live : public testing::Test, protected TwoPads
{
protected:
    Live()
    {
        Look::install();
        takeSheetPalette();
        window.show();
        window.showContent(liveTag);
        pass();
    }

    /// "*2:5 1:3": pad and key of each row from the top, and which is selected.
    QString rows() const
    {
        QStringList texts;
        for (int index = 0; index < list.count(); ++index) {
            const auto &row = dynamic_cast<const PaletteItemView &>(*list.item(index));
            texts << QString(row.isSelected() ? "*" : "") + (row.item().source == first ? "1:" : "2:") +
                         row.text().section(' ', -1);
        }
        return texts.join(' ');
    }

    PaletteWindowController window{nullptr};
    PaletteList &list = named<PaletteList>(window, "Live Events");
};

TEST_F(Live, EachControlOfEachDeviceHasOneRowAndTheLatestIsOnTop)
{
    window.showContent(sourcesTag);
    hold(firstPad, 9);
    window.showContent(liveTag);
    hold(firstPad, 9, false);
    SimulatedHID keyboard(testMachine(), HIDModels::keyboard());
    Sources::attach(keyboard, port(2));
    keyboard.set(7, 0xE0, 1);
    pass();
    EXPECT_EQ(rows(), "");

    // Nothing is laid out on the way of an event to the programming.
    firstPad.set(9, 3, 1);
    firstPad.set(9, 3, 0);
    testMachine().settle();
    EXPECT_EQ(rows(), "");
    pass();
    tap(firstPad, 5);
    hold(secondPad, 3);
    EXPECT_EQ(rows(), "*2:3 1:5 1:3");
    tap(firstPad, 3);
    EXPECT_EQ(rows(), "*1:3 2:3 1:5");
    saveSheet("Live", {window.grab()});
    hold(secondPad, 3, false);
    EXPECT_EQ(rows(), "*2:3 1:3 1:5");
}

TEST_F(Live, AClickedRowStaysSelectedUntilItNoLongerFits)
{
    tap(firstPad, 1);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {9, 9});
    const auto room = quint32((list.height() + 63) / 64);
    for (quint32 key = 2; key <= room; ++key)
        tap(firstPad, key);
    EXPECT_TRUE(rows().endsWith(" *1:1"));
    tap(secondPad, 1);
    tap(secondPad, 2);
    EXPECT_EQ(list.count(), int(room));
    EXPECT_TRUE(rows().startsWith("*2:2 2:1"));
}

TEST_F(Live, APauseKeepsTheOrderAndComingBackBringsAllUpToDate)
{
    tap(firstPad, 1);
    tap(secondPad, 2);
    named<QPushButton>(window, "Pause").click();
    tap(firstPad, 1);
    tap(firstPad, 4);
    EXPECT_EQ(rows(), "*2:2 1:1");
    EXPECT_GT(dynamic_cast<PaletteItemView &>(*list.item(1)).hiliteStep(), 0);

    window.showContent(sourcesTag);
    secondPad.detach();
    pass();
    window.showContent(liveTag);
    EXPECT_EQ(rows(), "*1:1");
    EXPECT_TRUE(findNamed<QPushButton>(window, "Pause"));
    tap(firstPad, 4);
    tap(firstPad, 1);
    EXPECT_EQ(rows(), "*1:1 1:4");

    PaletteWindowController next(nullptr);
    next.restoreWindowState(window.stateToRestore());
    EXPECT_TRUE(named<PaletteList>(next, "Live Events").isVisibleTo(&next));
}

TEST_F(Live, AnImportThatNamesNothingAnewLeavesTheRows)
{
    tap(firstPad, 1);
    KnownDevicesController &known = KnownDevicesController::sharedController();
    const auto type = known.deviceTypeForDevice(*first->device());
    known.importDeviceTypes({type->copy()}, false);
    EXPECT_EQ(rows(), "*1:1");
}

TEST_F(Live, RowsGoWithADeviceThatIsNoLongerWatched)
{
    SimulatedHID stick(testMachine(), stickModel());
    Sources::attach(stick, port(2));
    tap(firstPad, 1);
    tap(stick, 2);
    named<QPushButton>(window, "Options…").click();
    auto &sheet = *window.findChild<QDialog *>();
    named<QListWidget>(sheet, "Watch These Devices")
        .findItems("Stick", Qt::MatchStartsWith)
        .at(0)
        ->setCheckState(Qt::Unchecked);
    sheet.reject();
    EXPECT_EQ(rows(), "*1:1");
    tap(stick, 2);
    EXPECT_EQ(rows(), "*1:1");
}

} // namespace

#include "Support/Sources.h"
#include "Support/TestMachine.h"

#include "Devices/UsedDevices.h"
#include "Editor/Capture/LiveEventsController.h"
#include "Platform/Preferences.h"

#include <QApplication>
#include <QListWidget>
#include <QTest>

#include <list>

using namespace Platform;

namespace
{

class LiveEvents : public testing::Test
{
protected:
    LiveEvents()
    {
        attach(HIDModels::keyboard(), "Keys");
        attach(HIDModels::pad(), "Pad");
        attach(HIDModels::joystick(), "Stick");
        attach(HIDModels::keyboard(), "Stranger", 0x04D9);
    }

    std::shared_ptr<HIDActivitySource> attach(HIDModel model, const QString &name,
                                              quint16 vendor = vendorOfPads)
    {
        model.vendorID = vendor;
        model.productID = quint16(7000 + devices_.size());
        model.product = name;
        SimulatedHID &device = devices_.emplace_back(testMachine(), model);
        return Sources::attach(device, SimulatedHID::firstPort + quint32(devices_.size()));
    }

    static QListWidget &sheetOf(LiveEventsController &controller, QWidget &window)
    {
        window.show();
        controller.displaySettingsSheetOnWindow(&window);
        return *window.findChild<QListWidget *>();
    }

    /// A minus stands before a device that is ignored; one that can't be changed is in brackets.
    static QString rowsOf(const QListWidget &list)
    {
        QStringList rows;
        for (int row = 0; row < list.count(); ++row) {
            const QListWidgetItem &item = *list.item(row);
            const QString text =
                (item.checkState() == Qt::Checked ? "" : "-") + item.text().section(' ', 0, 0);
            rows << (item.flags() & Qt::ItemIsEnabled ? text : '(' + text + ')');
        }
        return rows.join(' ');
    }

    static void clickBox(QListWidget &list, int row)
    {
        const QRect place = list.visualItemRect(list.item(row));
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, {place.left() + 10, place.center().y()});
    }

    std::list<SimulatedHID> devices_;
    QWidget window_, otherWindow_;
    LiveEventsController controller_, other_;
};

TEST_F(LiveEvents, ABoxStandsForAllSelectedRowsAndOtherSheetsFollow)
{
    QListWidget &list = sheetOf(controller_, window_), &otherList = sheetOf(other_, otherWindow_);
    ASSERT_EQ(rowsOf(list), "Keys Pad Stick");
    list.item(0)->setSelected(true);
    list.item(2)->setSelected(true);
    clickBox(list, 2);
    EXPECT_EQ(rowsOf(list), "-Keys Pad -Stick");
    EXPECT_EQ(list.selectedItems().size(), 2);
    clickBox(list, 1);
    clickBox(list, 0);
    EXPECT_EQ(rowsOf(otherList), "Keys -Pad Stick");
    EXPECT_EQ(UserDefaults::value("LiveEventsController_IgnoredActivitySources").toMap(),
              (QVariantMap{{"HID:1:1523:7001:1:5:0", true}}));
}

TEST_F(LiveEvents, TickingADeviceTakesAwayEveryPatternThatCoversIt)
{
    UserDefaults::setValue("LiveEventsController_IgnoredActivitySources",
                           QVariantMap{{"HID:1:1523:*:1:5:*", true},
                                       {"HID:1:*:*:1:4:*", true},
                                       {"HID:1:*:*:1:6:*", QVariantMap()}});
    QListWidget &list = sheetOf(controller_, window_);
    EXPECT_EQ(rowsOf(list), "Keys -Pad -Stick");
    clickBox(list, 1);
    EXPECT_EQ(rowsOf(list), "Keys Pad -Stick");
}

TEST_F(LiveEvents, TheSheetFollowsDevicesOffersOnlyTheWindowsKindsAndSaysWhenItCloses)
{
    controller_.allowsHID = false;
    QListWidget &list = sheetOf(controller_, window_);
    attach(HIDModels::keypad(), "Volume");
    list.selectAll();
    clickBox(list, 0);
    clickBox(list, 1);
    EXPECT_EQ(rowsOf(list), "-Keys (Pad) (Stick) -Volume");

    int closings = 0;
    Observations observations;
    observations.observe(LiveEventsController_SettingsSheetDidCloseNotification, &controller_,
                         [&](const Notification &) { ++closings; });
    controller_.doCloseActivityOptions();
    controller_.doCloseActivityOptions();
    EXPECT_EQ(closings, 1);
}

TEST_F(LiveEvents, TheSheetIsAsWideAsTheNamesWhichDifferAtTheirEnds)
{
    QListWidget &list = sheetOf(controller_, window_);
    for (const char *name : {"Keys", "Pad with eighty keys, a jog wheel, a shuttle ring and a long name"}) {
        attach(HIDModels::keypad(), name);
        QApplication::processEvents();
        EXPECT_GE(list.viewport()->width(), list.sizeHintForColumn(0)) << name;
    }
}

TEST_F(LiveEvents, OnlyPointingClickingAndScrollingAreCommonMouseActivity)
{
    const auto mouse = attach(HIDModels::mouse(), "Mouse"), pad = attach(HIDModels::pad(), "Other Pad");
    const auto isCommon = [](const auto &source, quint32 usagePage, quint32 usage) {
        return LiveEventsController::isCommonMouseElement(
            *source->device()->elementWithCookie(Sources::cookieOf(*source, usagePage, usage)));
    };
    EXPECT_TRUE(isCommon(mouse, 9, 1) && isCommon(mouse, 9, 2) && isCommon(mouse, 1, 0x30) &&
                isCommon(mouse, 1, 0x38));
    EXPECT_FALSE(isCommon(mouse, 9, 3) || isCommon(pad, 9, 1) || isCommon(pad, 1, 0x30));
}

} // namespace

#include "Editor/DeviceActivity/DeviceActivityController.h"

#include "Platform/TextFormat.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"
#include "Support/Windows.h"

#include <QComboBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QTextBlock>

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

class DeviceActivity : public testing::Test
{
protected:
    void SetUp() override { window.show(); }
    void passFrame()
    {
        testMachine().advance(0.02);
        QApplication::processEvents();
    }

    DeviceActivityController window{nullptr};
    QComboBox &devices = named<QComboBox>(window, "Device");
    QPlainTextEdit &log = named<QPlainTextEdit>(window, "Device Activity");
    SimulatedHID joystick{testMachine(), HIDModels::joystick()}, keypad{testMachine(), HIDModels::keypad()};
};

} // namespace

TEST_F(DeviceActivity, FollowsDevicesThatComeAndGoAndShowsTheChosenOneNewestFirst)
{
    const auto source = Sources::attach(joystick);
    passFrame();
    ASSERT_EQ(devices.count(), 3);
    EXPECT_EQ(devices.itemText(2), HIDModels::joystick().product + " (Joystick)");
    joystick.set(9, 2, 1);
    passFrame();
    devices.setCurrentIndex(2);

    Sources::attach(keypad, SimulatedHID::firstPort + 0x10'0000);
    passFrame();
    ASSERT_EQ(devices.count(), 4);
    joystick.set(9, 1, 1);
    joystick.set(1, 0x30, -2);
    passFrame();
    const QString lines = formatted("%4d 00000001:00000030 FFFFFFFE\n%4d 00000009:00000001 00000001\n",
                                    Sources::cookieOf(*source, 1, 0x30), Sources::cookieOf(*source, 9, 1));
    EXPECT_EQ(log.toPlainText(), lines);

    joystick.detach();
    passFrame();
    EXPECT_EQ(devices.count(), 3);
    EXPECT_EQ(devices.currentIndex(), 0);
    devices.setCurrentIndex(2);
    keypad.sendReport(QByteArray::fromHex("02 0102FF").leftJustified(17, 0));
    passFrame();
    EXPECT_TRUE(log.toPlainText().contains(" 01 02 FF 00 ")) << qPrintable(log.toPlainText());
    EXPECT_TRUE(log.toPlainText().endsWith(lines));

    named<QPushButton>(window, "Clear").click();
    window.close();
    keypad.sendReport(QByteArray::fromHex("02 07").leftJustified(17, 0));
    passFrame();
    EXPECT_EQ(log.toPlainText(), "");
}

TEST_F(DeviceActivity, ChangesItsTextOnceAFrameAndKeepsWhatIsBeingReadInSight)
{
    Sources::attach(joystick);
    passFrame();
    devices.setCurrentIndex(2);
    int changes = 0;
    QObject::connect(&log, &QPlainTextEdit::textChanged, &log, [&] { ++changes; });
    for (int event = 1; event <= 500; ++event) {
        joystick.set(1, 0x30, event);
        testMachine().advance(0.001);
    }
    passFrame();
    EXPECT_EQ(log.blockCount(), 501);
    EXPECT_LE(changes, 31);
    const auto firstInSight = [&] { return log.cursorForPosition({5, 8}).block().text(); };
    EXPECT_TRUE(firstInSight().endsWith("000001F4"));

    log.verticalScrollBar()->setValue(100);
    const QString read = firstInSight();
    joystick.set(1, 0x30, 0);
    passFrame();
    EXPECT_EQ(firstInSight(), read);
    log.disconnect(&log);

    for (int event = 1; event <= 10'000; ++event)
        joystick.set(1, 0x30, event % 2);
    passFrame();
    EXPECT_EQ(log.blockCount(), 10'001) << "with the empty one at the end";
    EXPECT_TRUE(log.toPlainText().endsWith("00000001\n")) << "the oldest go";
}

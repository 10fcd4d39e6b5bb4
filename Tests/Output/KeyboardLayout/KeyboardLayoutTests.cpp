#include "Output/KeyboardLayout/KeyboardLayoutController.h"

#include "Basics/CorvanePrefs.h"
#include "Output/Driver/CorvaneTask.h"

#include "Platform/Log.h"
#include "Platform/Simulated/SimulatedKeyboardLayouts.h"

#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

/// Such as "+38 +00 -00 -38 | +0E ..." for presses, releases and pauses; a bar between characters.
QString typed(const QList<QByteArray> &characters)
{
    QStringList texts;
    for (const QByteArray &records : characters) {
        QStringList keys;
        for (qsizetype at = 0; at < records.size(); at += TaskRecord::size) {
            const auto task = taskFromRecord(TaskRecord(QByteArrayView(records).sliced(at)));
            if (const auto *key = std::get_if<KeyboardTask>(&*task))
                keys +=
                    (key->isPress() ? "+" : "-") + QString("%1").arg(key->value, 2, 16, QChar('0')).toUpper();
            else
                keys += QString::number(std::get<DelayTask>(*task).delayInMilliseconds);
        }
        texts += keys.join(" ");
    }
    return texts.join(" | ");
}

TEST(KeyboardLayout, TypesTextsWithTheFewestKeystrokes)
{
    const KeyboardLayout layout(SimulatedKeyboardLayouts::usWithDeadKeys());
    const struct {
        const char *text;
        const char *keys;
    } cases[] = {
        {"", ""},
        {"aA", "+00 -00 | +38 +00 -00 -38"},
        {"\n\r", "+24 -24 50 | 50 +24 -24 50"},
        {"+1", "+38 +18 -18 -38 | +12 -12"}, // not on the keypad
        {"é", "+3A 100 +0E 100 -0E -3A 100 +0E -0E 200"},
        {"É", "+3A 100 +0E 100 -0E -3A 100 +38 +0E -0E -38 200"},
        {"aé", "+00 -00 | 200 +3A 100 +0E 100 -0E -3A 100 +0E -0E 200"},
        {"`", "+32 -32"}, // a key of its own comes before a dead key
        {"1\u00A0\u202F", "+12 -12 | +31 -31 | +31 -31"},
    };
    for (const auto &each : cases)
        EXPECT_EQ(typed(layout.characterTaskDataFromString(each.text)), each.keys) << each.text;
}

TEST(KeyboardLayout, LeavesOutWhatCannotBeTyped)
{
    auto data = std::make_shared<KeyboardLayoutData>(*SimulatedKeyboardLayouts::us());
    data->terminators = {"x"}; // of a state that no key enters
    data->tables[0][0x00].compositions = {{1, "ä"}, {1, "two"}};
    data->tables[0][0x08].text = "ch";
    const KeyboardLayout layout(data);

    LogCapture log;
    EXPECT_EQ(typed(layout.characterTaskDataFromString("äch\u4E2Dtwo")),
              " | +08 -08 |  | +11 -11 | +0D -0D | +1F -1F");
    ASSERT_EQ(log.messages().size(), 1);
    EXPECT_FALSE(log.messages()[0].contains("ä"));
}

/// On some keyboards AltGr is the Compose key while Shift is down.
TEST(KeyboardLayout, PressesAltGrBeforeShift)
{
    auto data = std::make_shared<KeyboardLayoutData>(*SimulatedKeyboardLayouts::us());
    data->tableOfModifiers[KeyboardLayoutData::Shift | KeyboardLayoutData::Option] =
        quint8(data->tables.size());
    data->tables.emplace_back()[0x01].text = "ẞ";
    EXPECT_EQ(typed(KeyboardLayout(data).characterTaskDataFromString("ẞ")), "+3A +38 +01 -01 -3A -38");
}

TEST(KeyboardLayout, FollowsWhatAJISKeyboardTypes)
{
    const KeyboardLayout layout(SimulatedKeyboardLayouts::us(), true);
    EXPECT_EQ(typed(layout.characterTaskDataFromString(")(\"¥_]a")),
              "+38 +19 -19 -38 | +38 +1C -1C -38 | +38 +13 -13 -38 | +5D -5D | +38 +5E -5E -38 | +2A -2A | "
              "+00 -00");
}

TEST(KeyboardLayoutController, FollowsTheUsersChoice)
{
    using Controller = KeyboardLayoutController;
    constexpr quint64 option = quint64(KeyboardLayoutData::Option) << 8;
    EXPECT_EQ(Controller::stringForRawKeyCode(0x08, 0), "e");
    EXPECT_EQ(Controller::stringForRawKeyCode(0x08, option), "");
    EXPECT_EQ(Controller::stringForRawKeyCode(0x03, 0), "") << "no such key";

    int changes = 0;
    Observations observations;
    observations.observe(KeyboardLayoutControllerKeyboardLayoutChanged,
                         [&](const Notification &) { ++changes; });
    testMachine().keyboardLayouts().choose(SimulatedKeyboardLayouts::usWithDeadKeys());
    EXPECT_EQ(Controller::stringForRawKeyCode(0x08, option), "´");
    EXPECT_TRUE(Controller::layoutDescription().contains("0x0E: dead key 2"));

    testMachine().keyboardLayouts().choose(nullptr);
    EXPECT_EQ(Controller::stringForRawKeyCode(0x08, 0), "");
    EXPECT_TRUE(Controller::characterTaskDataFromString("a").isEmpty());
    EXPECT_EQ(changes, 2);
}

} // namespace

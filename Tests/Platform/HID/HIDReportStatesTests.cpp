#include "Platform/HID/HIDReportStates.h"
#include "Support/HIDModels.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace Platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

std::span<const quint8> spanOf(const QByteArray &bytes)
{
    return {reinterpret_cast<const quint8 *>(bytes.data()), static_cast<size_t>(bytes.size())};
}

class HIDReportStatesTest : public testing::Test
{
protected:
    using Changes = std::vector<std::pair<quint32, qint32>>;

    void use(const QByteArray &descriptor) { states_.emplace(parseHIDDescriptor(spanOf(descriptor))); }

    Changes receive(const char *hex)
    {
        Changes changes;
        for (const HIDValue &change : states_->receive(spanOf(QByteArray::fromHex(hex))))
            changes.emplace_back(change.cookie, change.integer);
        return changes;
    }

    HIDValue value(quint32 cookie)
    {
        HIDValue value{cookie};
        states_->getValue(value);
        return value;
    }

    std::string write(quint32 cookie, qint32 integer, const QByteArray &bytes = {})
    {
        const auto report = states_->setValue({cookie, integer, bytes});
        return QByteArray(reinterpret_cast<const char *>(report.data()),
                          static_cast<qsizetype>(report.size()))
            .toHex(' ')
            .toStdString();
    }

    std::optional<HIDReportStates> states_;
};

} // namespace

TEST_F(HIDReportStatesTest, TellsWhichKeysOfAKeyboardWentUpAndDown)
{
    use(HIDModels::keyboard().descriptor); // the key with usage n has the cookie n + 9, left shift has 3
    EXPECT_THAT(receive("02 00 04 05 00 00 00 00"),
                ElementsAre(std::pair(3, 1), std::pair(13, 1), std::pair(14, 1)));
    EXPECT_THAT(receive("02 00 04 05 00 00 00 00"), IsEmpty());
    // Releases come before presses; keys that only change places stay as they are.
    EXPECT_THAT(receive("02 00 05 06 00 00 00 00"), ElementsAre(std::pair(13, 0), std::pair(15, 1)));
    EXPECT_THAT(receive("02 00 05 05 06 FF E8 06"), IsEmpty());
    // Too many keys: those that were down stay down until a report tells again.
    EXPECT_THAT(receive("00 00 01 01 01 01 01 01"), ElementsAre(std::pair(3, 0)));
    EXPECT_EQ(value(14).integer, 1);
    EXPECT_THAT(receive("00 00 06 00 00 00 00 00"), ElementsAre(std::pair(14, 0)));
    EXPECT_THAT(receive("00 00 00 00 00 00 00 00"), ElementsAre(std::pair(15, 0)));
}

TEST_F(HIDReportStatesTest, GivesRelativeValuesWithEveryReport)
{
    use(HIDModels::mouse().descriptor);
    const Changes moved{{3, 1}, {8, 5}, {9, -3}, {10, 0}};
    EXPECT_EQ(receive("01 05 FD 00"), moved);
    const Changes movedAgain{{8, 5}, {9, -3}, {10, 0}};
    EXPECT_EQ(receive("01 05 FD 00"), movedAgain);
}

TEST_F(HIDReportStatesTest, ReadsFieldsAcrossBytesAndShortReports)
{
    use(HIDModels::joystick().descriptor); // X 2, Y 3, hat 4, buttons 5 to 8, throttle 9
    EXPECT_EQ(value(4).integer, 9) << "a hat that was not reported is at rest";
    EXPECT_THAT(receive("FF FB 1F 05 00"), ElementsAre(std::pair(2, -1), std::pair(3, -2), std::pair(4, 1),
                                                       std::pair(5, 1), std::pair(7, 1)));
    EXPECT_THAT(receive("FF FB 1F 05 80 11 22"), ElementsAre(std::pair(9, 128)));
    EXPECT_THAT(receive("FF FB"), ElementsAre(std::pair(3, 62), std::pair(4, 0), std::pair(5, 0),
                                              std::pair(7, 0), std::pair(9, 0)));
    EXPECT_THAT(receive(""), IsEmpty());

    // 32 bits that begin in the middle of a byte
    use(QByteArray::fromHex(
        "05 01 75 05 95 01 81 01 09 30 17 00 00 00 80 27 FF FF FF 7F 75 20 81 02 75 03 81 01"));
    EXPECT_THAT(receive("C0 FF FF FF 1F"), ElementsAre(std::pair(1, -2)));
}

TEST_F(HIDReportStatesTest, TellsReportsApartByTheirID)
{
    use(HIDModels::keypad().descriptor); // the consumer key with usage n has the cookie n + 2
    EXPECT_THAT(receive("01 E9 00"), ElementsAre(std::pair(235, 1)));
    EXPECT_THAT(receive("02 01 02 03 04 05 06 07 08 09 0A 0B 0C 0D 0E 0F 10"),
                ElementsAre(std::pair(575, 0)));
    EXPECT_EQ(value(575).bytes.toHex(), "0102030405060708090a0b0c0d0e0f10");
    EXPECT_THAT(receive("07 FF FF"), IsEmpty());
    EXPECT_THAT(receive("01 00 00"), ElementsAre(std::pair(235, 0)));
}

TEST_F(HIDReportStatesTest, WritesAnElementWithItsNeighbours)
{
    use(HIDModels::keyboard().descriptor);
    EXPECT_EQ(write(242, 1), "02");
    EXPECT_EQ(write(241, 1), "03");
    EXPECT_EQ(write(242, 0), "01");

    use(HIDModels::keypad().descriptor);
    EXPECT_EQ(write(577, 0x1FF), "03 00 ff");
    EXPECT_EQ(write(576, 7), "03 07 ff");
    EXPECT_EQ(write(575, 0, "AB"), "02 41 42 00 00 00 00 00 00 00 00 00 00 00 00 00 00");
}

#include "Peribus/SpecialDevices.h"

#include "Platform/TextFormat.h"
#include "Support/HIDModels.h"
#include "Support/TestMachine.h"

#include <gmock/gmock.h>

using namespace Platform;
using testing::ElementsAre;

namespace
{

/// A device of that make, as the framework has it.
struct Attached {
    Attached(HIDModel like, quint16 vendorID, quint16 productID)
        : model(testMachine(), {vendorID, productID, like.manufacturer, like.product, like.descriptor})
    {
        testMachine().hid().watch([&](const auto &hid) { device = VXHIDDevice::deviceWithInterface(hid); },
                                  {});
        model.attach();
        testMachine().settle();
        testMachine().hid().stopWatching();
        device->open([] {});
        testMachine().settle();
    }

    bool write(quint32 cookie, qint32 value) const
    {
        return device->writer()->setValueEvent({{cookie, value}});
    }
    qint32 read(quint32 cookie) const
    {
        HIDValueEvent event{{cookie}};
        EXPECT_TRUE(device->writer()->getValueEvent(event));
        return event.integer;
    }
    double secondsOfRequest(size_t index) const
    {
        return model.requests().at(index).time - model.requests().front().time;
    }

    SimulatedHID model;
    std::shared_ptr<VXHIDDevice> device;
};

/// Without the zeros at its end, but with its length.
QByteArray shortly(QByteArray bytes)
{
    const qsizetype length = bytes.size();
    while (bytes.endsWith('\0'))
        bytes.chop(1);
    return bytes.toHex() + "/" + QByteArray::number(length);
}

TEST(SpecialDevicesTest, PadsGetTheReportsThatSetTheirLights)
{
    struct Case {
        quint16 productID;
        std::vector<std::pair<quint32, qint32>> writes;
        const char *reports;
    };
    const Case cases[] = {
        {593, {{1002, 1}, {1000, 1}}, "02ba000000000020/8 02ba000000000060/8"},
        {677, {{1001, -1}, {1001, 0}}, "02ba000000000080/8 02ba/8"},
        {679, {{1000, 1}}, "02ba000000000040/8"},
        {689, {{1002, 7}, {1001, 1}}, "02bb01/8 02ba000000000080/8"},
        {693, {{1003, 1}, {1016, 1}}, "02bb000000000010/8 02bb000000000810/8"},
        {770, {{1009, 1}, {1010, 1}}, "9480/8 948001/8"},
        {774, {{1003, 1}}, "9608/8"},
        {777, {{1000, 1}}, "9604/8"},
        {1192, {{1001, 5}}, "b30701/35"},
        {1244, {{1003, 1}}, "b30101/35"},
        {1127, {{1008, 1}, {1017, 1}, {1018, 5}}, "b50801/35 b51301/35 b600ff/35"},
        {1029, {{1000, 1}, {1001, 1}, {1000, 0}}, "ba40/35 bac0/35 ba80/35"},
        {1029, {{1027, 1}, {1028, 0}}, "bbffff/35 b51d01/35 bbffff/35 b520/35"},
        {1279, {{2017, 1}, {3032, 1}}, "bbffff/35 b50101/35 bbffff/35 b53f01/35"},
        {1089,
         {{2002, 1}, {3011, 1}, {1003, 1}},
         "bbffff/35 b50801/35 bbffff/35 b55101/35 bbffff/35 b601ff/35"},
        {1227,
         {{2017, 1}, {3128, 1}, {1004, 0x3219}, {1004, 0xFF00}},
         "b50101/35 b5ff01/35 bb90a5/35 bb6bff/35"},
    };
    for (const Case &one : cases) {
        SCOPED_TRACE(one.productID);
        const Attached pad(HIDModels::keypad(), 1523, one.productID);
        for (const auto &[cookie, value] : one.writes)
            EXPECT_TRUE(pad.write(cookie, value));
        EXPECT_FALSE(pad.write(999, 1));
        QByteArrayList reports;
        for (const auto &written : pad.model.written())
            reports << shortly(written.report);
        EXPECT_STREQ(reports.join(' ').constData(), one.reports);
    }
}

TEST(SpecialDevicesTest, OnlyTheRightInterfaceIsSpecial)
{
    const auto classOf = [](const HIDModel &like, quint16 vendorID, quint16 productID) {
        return std::string(Attached(like, vendorID, productID).device->classOf().name);
    };
    EXPECT_EQ(classOf(HIDModels::keypad(), 1523, 1127), "VXHIDDevice_XkeysXK16");
    EXPECT_EQ(classOf(HIDModels::keyboard(), 1523, 1127), "VXHIDKeyboard");
    EXPECT_EQ(classOf(HIDModels::mouse(), 1523, 1127), "VXHIDDevice");
    EXPECT_EQ(classOf(HIDModels::mouse(), 1523, 693), "VXHIDDevice_XkeysStick");

    const Attached commander(HIDModels::joystick(), 1118, 51);
    EXPECT_TRUE(commander.device->isMultiAxisController() && !commander.device->isJoystick());

    const Attached keyboard(HIDModels::keyboard(), 1133, 50955);
    EXPECT_TRUE(keyboard.write(243, 1) && keyboard.write(241, 1) && !keyboard.write(246, 1));
    EXPECT_EQ(keyboard.model.written().back().report, "\x05");
}

TEST(SpecialDevicesTest, AMessageCountsWhenItComesBackWhole)
{
    Attached keypad(HIDModels::keyboard(), 5426, 275);
    qsizetype spoilt = -1;
    keypad.model.answerRequest = [&](USBRequest &request) {
        const auto &requests = keypad.model.requests();
        if (request.requestType == 0xA1) {
            std::ranges::copy(requests[requests.size() - 2].data, request.data.begin());
            if (spoilt >= 0)
                request.data[size_t(spoilt)] ^= 1;
        }
        return resultSuccess;
    };
    EXPECT_TRUE(keypad.write(1001, 3));
    const QByteArray message = keypad.model.requests().front().data;
    EXPECT_EQ(message.mid(5, 6).toHex(), "030300000c01");
    EXPECT_EQ(message.mid(88).toHex(), "0d00");
    for (const qsizetype at : {10, 88}) {
        spoilt = at;
        EXPECT_FALSE(keypad.write(1003, 300));
    }

    const Attached mouse(HIDModels::keyboard(), 5426, 64);
    mouse.write(1000, 1);
    mouse.write(1002, 1);
    EXPECT_NEAR(mouse.secondsOfRequest(2), 0.05, 1e-4) << "it can't take them faster";
}

TEST(SpecialDevicesTest, ARequestIsRepeatedOnlyWhileTheDeviceIsNotOpen)
{
    Attached keypad(HIDModels::keyboard(), 1293, 512);
    EXPECT_EQ(keypad.device->elementWithCookie(1002)->usagePage(), 8u);
    EXPECT_TRUE(keypad.write(1001, 0));
    EXPECT_EQ(shortly(keypad.model.requests().back().data), "000000000002/8");

    for (const auto &[result, seconds] : {std::pair(resultError, 0.0), std::pair(resultNotOpen, 0.04)}) {
        keypad.model.answerRequest = [result](USBRequest &) { return result; };
        EXPECT_FALSE(keypad.write(1000, 1));
        EXPECT_NEAR(keypad.secondsOfRequest(keypad.model.requests().size() - 1), seconds, 1e-4);
    }
}

TEST(SpecialDevicesTest, TheGamingMouseKeepsWhatItWasNotToChange)
{
    Attached mouse(HIDModels::mouse(), 4152, 1911);
    ResultCode result = resultSuccess;
    mouse.model.answerRequest = [&](USBRequest &request) {
        for (size_t at = 0; request.requestType == 0xA1 && at < request.data.size(); ++at)
            request.data[at] = quint8(at + 1);
        return result;
    };
    const auto sent = [&](quint32 cookie, qint32 value) {
        EXPECT_TRUE(mouse.write(cookie, value));
        const auto &request = mouse.model.requests().back();
        return formatted("%x %s", request.index, request.data.toHex().constData()).toStdString();
    };
    EXPECT_THAT((std::vector{sent(30, 9), sent(49, -3), sent(38, 300), sent(35, 0x123456)}),
                ElementsAre("1 06", "6 01", "203 01ff03", "103 123456"));
    EXPECT_EQ(mouse.read(47), 0x0102);
    EXPECT_FALSE(mouse.write(47, 1));
    result = resultError;
    EXPECT_FALSE(mouse.write(33, 0));
    EXPECT_EQ(mouse.read(35), 0x123456);
}

} // namespace

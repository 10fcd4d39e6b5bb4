#include "Platform/Linux/LinuxHID.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(LinuxHIDTest, TellsAMissingNodeFromMissingRights)
{
    const auto advice = [](int error, bool isKeyboard = false) {
        return Platform::adviceForDeviceNode("Keypad", "/dev/hidraw3", error, isKeyboard).toStdString();
    };
    EXPECT_THAT(advice(EACCES), ContainsRegex("may not use Keypad .*hidraw3.*sudo .*GantrixDriverTool"));
    EXPECT_THAT(advice(EACCES, true), ContainsRegex("Resources/70-gantrix-keyboards.rules.*passwords"));
    EXPECT_THAT(advice(ENOENT), ContainsRegex("Keypad .*hidraw3 is missing"));
    EXPECT_THAT(advice(EIO), Not(HasSubstr("sudo"))) << "it would not help";
}

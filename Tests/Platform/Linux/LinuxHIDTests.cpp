#include "Platform/Linux/LinuxHID.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(LinuxHIDTest, TellsAMissingNodeFromMissingRights)
{
    const auto advice = [](int error) {
        return Platform::adviceForDeviceNode("Keypad", "/dev/hidraw3", error).toStdString();
    };
    EXPECT_THAT(advice(EACCES), ContainsRegex("may not use Keypad .*hidraw3.*70-gantrix.rules"));
    EXPECT_THAT(advice(ENOENT), ContainsRegex("Keypad .*hidraw3 is missing.*70-gantrix.rules"));
    EXPECT_THAT(advice(EIO), Not(HasSubstr("rules"))) << "they would not help";
}

#include "VirtualMachine.h"

#include <gmock/gmock.h>

#include <set>

TEST(HIDDeviceTest, IsFoundReadWrittenAndUnplugged)
{
    VirtualMachine machine({"Tests/VirtualMachine/ListDevices"}, "ListDevices");
    machine.waitForLine(
        "attached: QEMU USB Keyboard by QEMU, 0627:0001 at 01100000, usage 1/6, 269 elements, open 0");
    machine.waitForLine("QEMU USB Keyboard: request 0, 18 bytes of type 1");
    machine.waitForLine("QEMU USB Keyboard: lamp 0");
    machine.waitForLine(
        "attached: QEMU USB Mouse by QEMU, 0627:0001 at 01200000, usage 1/2, 10 elements, open 0");
    machine.waitForLine("attached: QEMU USB Tablet");
    machine.waitForLine("QEMU USB Tablet: asked for a report 0, 6 bytes");
    machine.waitForLine("QEMU USB Tablet: 2 bytes of it, and behind them ee");
    machine.waitForLine("All devices are listed.");

    machine.control("sendkey b");
    machine.waitForLine("QEMU USB Keyboard: cookie 14, usage 7/5 is 1");
    machine.waitForLine("QEMU USB Keyboard: cookie 14, usage 7/5 is 0");
    machine.control("mouse_set 1");
    machine.control("mouse_move 5 -3");
    machine.waitForLine("usage 1/48 is ");

    machine.control("device_del keyboard");
    machine.waitForLine("removed: QEMU USB Keyboard");
    machine.control("device_add usb-kbd,port=4");
    machine.waitForLine("attached: QEMU USB Keyboard by QEMU, 0627:0001 at 01400000");
}

TEST(HIDDeviceTest, IsReportedAgainWhenTheUserMayUseIt)
{
    VirtualMachine machine({"Tests/VirtualMachine/ListDevices"}, R"sh(
        mkdir -p /run/systemd/seats
        echo "ACTIVE_UID=$(id -u nobody)" >/run/systemd/seats/seat0
        udevadm trigger --settle /dev/hidraw0
        start-stop-daemon --start --chuid nobody --exec /bin/ListDevices | while read -r line; do
            echo "$line"
            case $line in All*)
                cp /70-gantrix-keyboards.rules /etc/udev/rules.d
                for request in 1 2 3; do udevadm control --reload; done # one may be lost
                udevadm trigger /dev/hidraw0
            esac
        done)sh");
    // The rule for pads leaves a keyboard closed, also to the user who sits at the computer.
    machine.waitForLine(
        "attached: QEMU USB Keyboard by QEMU, 0627:0001 at 01100000, usage 1/6, 269 elements, open "
        "e00002c5");
    machine.waitForLine("problem: You may not use QEMU USB Keyboard (/dev/hidraw0). To allow it, copy");
    machine.waitForLine("removed: QEMU USB Keyboard");
    machine.waitForLine(
        "attached: QEMU USB Keyboard by QEMU, 0627:0001 at 01100000, usage 1/6, 269 elements, open 0");
}

/// The rights to what was plugged in while another user was in front come without an event. All that stays
/// closed must not come and go at each return.
TEST(HIDDeviceTest, IsReportedAgainWhenItsUserIsBack)
{
    VirtualMachine machine({"Tests/VirtualMachine/ListDevices"}, R"sh(
        mkdir -p /run/systemd/sessions /run/systemd/users
        echo DISPLAY=1 >/run/systemd/users/$(id -u nobody)
        set_active() { echo "ACTIVE=$1" >/run/session; mv /run/session /run/systemd/sessions/1; }
        set_active 0
        set -- Mouse Keyboard
        start-stop-daemon --start --chuid nobody --exec /bin/ListDevices | while read -r line; do
            echo "$line"
            case $line in All*)
                set_active 1
                sleep 1
                set_active 0
                sleep 1
                chown nobody /dev/$(grep -l "USB $1" /sys/class/hidraw/*/device/uevent | cut -d / -f 5)
                shift
                set_active 1
            esac
        done)sh");
    machine.waitForLine("All devices are listed.");
    for (const std::string name : {"Mouse", "Keyboard"}) {
        EXPECT_EQ(machine.waitForLine("removed"), "removed: QEMU USB " + name);
        EXPECT_THAT(machine.waitForLine("attached"),
                    testing::MatchesRegex("attached: QEMU USB " + name + ".*open 0"));
        machine.waitForLine("All devices are listed.");
    }
}

TEST(HIDDeviceTest, ReachesAButtonBlock)
{
    VirtualMachine machine({"Tests/VirtualMachine/FollowDevices"}, "FollowDevices");
    std::set<std::string> devices; // each comes once it is open, which takes some longer than others
    for (int i = 0; i < 3; ++i) {
        const std::string line = machine.waitForLine(" by QEMU is a ");
        devices.insert(line.substr(0, line.find(" with ")));
    }
    EXPECT_EQ(devices, (std::set<std::string>{"QEMU USB Keyboard by QEMU is a Keyboard",
                                              "QEMU USB Mouse by QEMU is a Mouse",
                                              "QEMU USB Tablet by QEMU is a Mouse"}));
    machine.controlAfterAWhile("sendkey b");
    machine.waitForLine("The Button block gives 1.");
    machine.waitForLine("The Button block gives 0.");
}

#include "VirtualMachine.h"

#include "Platform/PropertyLists/PropertyList.h"
#include "Simulator/Scenario.h"
#include "Support/TestMachine.h"

#include <gtest/gtest.h>

namespace
{

/// The first script answers 0 and 1 in turn. When it answers 1, the second tells how often it was asked.
constexpr auto programming = R"x(device keyboard 0627:0001 QEMU "QEMU USB Keyboard" 05010906A101
 750195080507 19E029E7 15002501 8102 95017508 8101 95057501 0508 19012905 9102 95017503 9101
 95067508 150025FF 0507 190029FF 8100 C0
page "Scripts"
block a Button control=keyboard:7/4
block isEven BooleanAppleScript
 Source="#!/bin/sh\necho >>asked\necho asked >/dev/console\necho thinking\necho $((1 - $(wc -l <asked) % 2))"
block tell AppleScript Source="#!/bin/sh\necho reached after $(wc -l <asked) >/dev/console"
wire a>isEven>tell)x";

constexpr auto command = R"(
export HOME=/root
folder="$HOME/.local/share/Gantrix"
mkdir -p "$folder"
echo PROGRAMMING | base64 -d >"$folder/Programming.plist"
GantrixHelper -UseStderr YES)";

} // namespace

TEST(ScriptTest, AScriptsResultReachesTheNextBlock)
{
    Scenario scenario(testMachine());
    scenario.performAll(programming);
    const auto document = Platform::dataFromPropertyList(scenario.programming());
    ASSERT_TRUE(document);
    VirtualMachine machine({"Programs/GantrixHelper"},
                           QString(command).replace("PROGRAMMING", document->toBase64()));

    machine.waitForLine("hid device added: QEMU USB Keyboard");
    machine.controlAfterAWhile("sendkey a");
    machine.waitForLine("asked");
    machine.control("sendkey a");
    EXPECT_EQ(machine.waitForLine("reached"), "reached after 2");
}

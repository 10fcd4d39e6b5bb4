#include "Basics/ElementIdentifier.h"

#include "Support/TestMachine.h"

#include <gtest/gtest.h>

namespace
{

constexpr quint64 century = 0x0B36168B6A580000;

TEST(ElementIdentifier, GrowsWhateverTheClockDoes)
{
    // 2026-01-01 00:00 UTC is 1,752,407,100 seconds after the reference date.
    const quint64 first = generateIdentifier();
    EXPECT_EQ(first, 1'752'407'100ull * 256'000'000);
    EXPECT_EQ(generateIdentifier(), first + 256);
    EXPECT_EQ(generateIdentifier(true), first + 2 * 256 + century);
    testMachine().setWallClock(-1'000'000'000); // 1969
    EXPECT_EQ(generateIdentifier(), first + 3 * 256);
    testMachine().setWallClock(Platform::SimulatedMachine::start + 1);
    EXPECT_EQ(generateIdentifier(), first + 256'000'000);
}

} // namespace

#include "Simulator/WholeWay.h"

#include "Support/TestMachine.h"

#include <gtest/gtest.h>

/// Of the address sanitizer, with which tests are built.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*malloc)(const volatile void *, size_t),
                                                         void (*free)(const volatile void *))
    __attribute__((weak));

namespace
{

std::atomic<bool> isUnderWay = false;
std::atomic<int> allocations = 0;

void count(const volatile void *, size_t) { allocations += isUnderWay; }
void ignore(const volatile void *) {}

} // namespace

struct WholeWayTest : testing::TestWithParam<const char *> {
};

INSTANTIATE_TEST_SUITE_P(, WholeWayTest, testing::Values(WholeWay::key, WholeWay::longText),
                         [](const auto &each) { return each.index ? "ThroughTheThread" : "AtOnce"; });

TEST_P(WholeWayTest, NeedsNoMemory)
{
    if (!__sanitizer_install_malloc_and_free_hooks)
        GTEST_SKIP() << "needs the address sanitizer";
    __sanitizer_install_malloc_and_free_hooks(count, ignore);
    int arrived = 0;
    WholeWay way(
        testMachine(), GetParam(), [] { isUnderWay = true; },
        [&] {
            isUnderWay = false;
            ++arrived;
        });
    constexpr int untilAllIsMade = 100, presses = 1000;
    for (int i = 0; i < untilAllIsMade; ++i)
        way.press();
    allocations = 0;
    for (int i = 0; i < presses; ++i)
        way.press();
    EXPECT_EQ(arrived, untilAllIsMade + presses);
    EXPECT_EQ(allocations, 0);
}

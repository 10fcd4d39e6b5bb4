#include "Simulator/Scenario.h"

#include "Support/TestMachine.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

/// Of the address sanitizer, with which tests are built.
extern "C" size_t __sanitizer_get_current_allocated_bytes() __attribute__((weak));

using testing::IsEmpty;

namespace
{

size_t allocatedBytes()
{
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : 0;
}

constexpr int buttons = 8;

/// Two pads of the same kind, whose buttons hold keys, type, click, wait and switch.
constexpr auto programming = R"(
device pad 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0
device twin 05F3:0405 Maker Pad 05010907A101 0509190129081500250175019508 8102 C0
page "Day"
block key1 Button control=pad:9/1
block a SingleKey key=4
wire key1>a
block key2 Button control=pad:9/2 UseDetachedValue=true
block shift SingleKey key=0xE1
wire key2>shift
block key3 Button control=pad:9/3
block text "Keyboard String" "True Text"="Good morning" "Limit Key Speed"=true "Keys Per Second"=10
wire key3>text
block key4 Button control=pad:9/4
block delay Delay Duration=0.7
block click "Mouse Button"
wire key4>delay>click
block key5 Button control=pad:9/5
block key6 Button control=pad:9/6
block latch BooleanLatch
block b SingleKey key=5
wire key5>latch>b
wire key6>latch:1
block key7 Button control=pad:9/7
block layer Modifier Name=Layer Scope=2
wire key7>layer
block key8 Button control=pad:9/8
block c SingleKey key=6
wire key8>c
require key8 layer ON
start
plug pad
plug twin 2)";

class Day
{
public:
    Day() { scenario_.performAll(programming); }

    void doSomething()
    {
        const QString device = oneOf(8) ? "pad" : "twin";
        switch (oneOf(40)) {
        case 0:
            return scenario_.perform("unplug " + device);
        case 1:
            return scenario_.perform(device == "pad" ? "plug pad" : "plug twin 2");
        case 2:
            return scenario_.perform(oneOf(2) ? "sleep" : "wake");
        case 3:
            return scenario_.perform(oneOf(2) ? "leave" : "return");
        case 4:
            return scenario_.perform("launch /usr/bin/Gantrix com.halvex.Gantrix4");
        case 5:
            return quitEditor();
        default:
            return scenario_.perform(
                QString("set %1 9/%2 %3").arg(device).arg(1 + oneOf(buttons)).arg(oneOf(2)));
        }
    }

    /// All is plugged in and awake, nobody presses anything any more.
    void comeToRest()
    {
        quitEditor();
        scenario_.performAll("wake\nreturn\nplug pad\nplug twin 2");
        for (int value : {0, 1, 0}) // the latch goes OFF when its input turns ON
            for (int button = 1; button <= buttons; ++button)
                scenario_.performAll(QString("set pad 9/%1 %2\nset twin 9/%1 %2").arg(button).arg(value));
    }

    void letPass(double seconds)
    {
        testMachine().advance(seconds);
        for (const QString &event : testMachine().desktop().takeEvents()) {
            const QString what = event.section(' ', 1, 2); // "key 0x04", "button 0"
            const QString action = event.section(' ', 3, 3);
            if (action == "down")
                held_.insert(what);
            else if (action == "up")
                held_.erase(what);
            ++events_;
        }
    }

    double aMoment() { return oneOf(1000) * 0.01; }
    const std::set<QString> &held() const { return held_; }
    int events() const { return events_; }

private:
    int oneOf(int count) { return int(random_() % unsigned(count)); }

    void quitEditor()
    {
        for (const auto &application : Platform::Applications(testMachine().applications().all()))
            testMachine().applications().quit(application);
    }

    Scenario scenario_{testMachine()};
    /// The same day each time; --gtest_shuffle --gtest_random_seed=2 gives another.
    std::mt19937 random_{unsigned(testing::UnitTest::GetInstance()->random_seed())};
    std::set<QString> held_;
    int events_ = 0;
};

} // namespace

TEST(Day, LeavesNoKeyHeldAndNothingGrown)
{
    Day day;
    size_t allocated = 0;
    for (int hour = 0; hour < 24; ++hour) {
        for (double seconds = 0; seconds < 3600;) {
            const double moment = day.aMoment();
            day.doSomething();
            day.letPass(moment);
            seconds += moment;
        }
        day.comeToRest();
        day.letPass(60);
        ASSERT_THAT(day.held(), IsEmpty()) << "after hour " << hour;
        if (hour == 2)
            allocated = allocatedBytes();
    }
    EXPECT_GT(day.events(), 1000);
    EXPECT_LT(allocatedBytes(), allocated + 10'000);
}

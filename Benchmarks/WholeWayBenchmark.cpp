#include "Simulator/WholeWay.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <thread>

using namespace Platform;
using namespace std::chrono_literals;

namespace
{

constexpr int presses = 2000;

/// From the arrival of a report to the records that the driver gets, with 20 blocks between them. Between two
/// presses all threads sleep, as they do between a user's. Without that pause the processor's caches stay
/// warm, which tells the cost of our work from that of fetching its code and data.
void reportToDriver(benchmark::State &state, const char *lastBlock, std::chrono::milliseconds pause)
{
    using Clock = std::chrono::steady_clock;
    struct Arrivals {
        std::atomic<Clock::time_point> report, records;
    };
    const auto arrivals = std::make_shared<Arrivals>(); // the driver outlives us
    WholeWay way(
        static_cast<SimulatedMachine &>(Machine::current()), lastBlock,
        [=] { arrivals->report = Clock::now(); }, [=] { arrivals->records = Clock::now(); });
    std::vector<double> nanoseconds;
    for (auto _ : state) {
        way.press();
        const auto taken = [&] { return arrivals->records.load() - arrivals->report.load(); };
        do
            std::this_thread::sleep_for(pause);
        while (taken() < 0s && Clock::now() - arrivals->report.load() < 1s);
        if (taken() < 0s)
            return state.SkipWithError("a press did not arrive");
        nanoseconds.push_back(double(std::chrono::nanoseconds(taken()).count()));
        state.SetIterationTime(nanoseconds.back() / 1e9);
    }

    std::ranges::sort(nanoseconds);
    state.counters["median ns"] = nanoseconds[nanoseconds.size() / 2];
    state.counters["99% ns"] = nanoseconds[nanoseconds.size() * 99 / 100];
    state.counters["worst ns"] = nanoseconds.back();
}
BENCHMARK_CAPTURE(reportToDriver, key, WholeWay::key, 1ms)->Iterations(presses)->UseManualTime();
BENCHMARK_CAPTURE(reportToDriver, keyWithoutPause, WholeWay::key, 0ms)->Iterations(presses)->UseManualTime();
BENCHMARK_CAPTURE(reportToDriver, longText, WholeWay::longText, 1ms)->Iterations(presses)->UseManualTime();

} // namespace

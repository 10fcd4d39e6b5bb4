#include "Simulator/WholeWay.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>

using namespace Platform;

namespace
{

constexpr int presses = 1'000'000;

/// From the arrival of a report to the records that the driver gets, with 20 blocks between them.
void reportToDriver(benchmark::State &state)
{
    using Clock = std::chrono::steady_clock;
    std::vector<double> nanoseconds;
    nanoseconds.reserve(presses);
    Clock::time_point arrival;
    WholeWay way(
        static_cast<SimulatedMachine &>(Machine::current()), [&] { arrival = Clock::now(); },
        [&] { nanoseconds.push_back(double(std::chrono::nanoseconds(Clock::now() - arrival).count())); });
    for (auto _ : state)
        way.press();
    if (nanoseconds.size() != size_t(state.iterations()))
        return state.SkipWithError("a press did not arrive");

    std::ranges::sort(nanoseconds);
    state.counters["median ns"] = nanoseconds[nanoseconds.size() / 2];
    state.counters["99% ns"] = nanoseconds[nanoseconds.size() * 99 / 100];
    state.counters["worst ns"] = nanoseconds.back();
}
BENCHMARK(reportToDriver)->Iterations(presses);

} // namespace

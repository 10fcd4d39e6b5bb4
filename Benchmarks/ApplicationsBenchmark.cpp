#include "Applications/ProcessInfo.h"
#include "Platform/Linux/LinuxMachine.h"
#include "Platform/Linux/LinuxProcesses.h"

#include <QCoreApplication>
#include <QProcess>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <thread>

using namespace Platform;
using namespace std::chrono_literals;

namespace
{

/// As many processes as on a busy desktop.
struct BusyDesktop {
    int argumentCount = 0;
    QCoreApplication application{argumentCount, nullptr};
    QProcess shell;

    BusyDesktop()
    {
        shell.start("sh", {"-c", "for i in $(seq 450); do cat <&3 & done 3<&0; echo; wait"});
        shell.waitForReadyRead();
    }
    ~BusyDesktop()
    {
        shell.closeWriteChannel();
        shell.waitForFinished();
    }
};

void lookAtKnownProcesses(benchmark::State &state)
{
    const BusyDesktop desktop;
    LinuxProcesses processes;
    for (auto _ : state)
        benchmark::DoNotOptimize(processes.read());
    state.counters["processes"] = double(processes.read().size());
}
BENCHMARK(lookAtKnownProcesses)->Iterations(200)->Unit(benchmark::kMillisecond);

double threadMicroseconds()
{
    timespec time;
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e6 + double(time.tv_nsec) / 1e3;
}

/// A press comes every millisecond, while programs without windows are looked for and one comes and goes. A
/// press waits at most for what the main thread does between two of them, which is measured in that thread's
/// own time, so that other load on the machine doesn't count.
void pressWhileApplicationsAreWatched(benchmark::State &state)
{
    const BusyDesktop desktop;
    LinuxMachine machine;
    const auto condition = ProcessInfo::processInfoWithPath("/usr/bin/timeout", ProcessInfo::Running);
    QProcess comesAndGoes;
    comesAndGoes.start("sh", {"-c", "sleep 1; timeout 3 sleep 9"});
    comesAndGoes.waitForStarted();
    int changes = 0;
    Observations observations;
    observations.observe(RunningApplications::listChanged, [&](const auto &) { ++changes; });

    std::vector<double> microseconds;
    bool hasArrived = false;
    const std::jthread device([&](const std::stop_token &token) {
        for (; !token.stop_requested(); std::this_thread::sleep_for(1ms))
            machine.mainLoop().callLater([&] { hasArrived = true; });
    });
    for (auto _ : state) {
        const double start = threadMicroseconds();
        while (!std::exchange(hasArrived, false))
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        microseconds.push_back(threadMicroseconds() - start);
    }
    comesAndGoes.waitForFinished();

    std::ranges::sort(microseconds);
    state.counters["median us"] = microseconds[microseconds.size() / 2];
    state.counters["worst us"] = microseconds.back();
    state.counters["changes"] = changes;
}
BENCHMARK(pressWhileApplicationsAreWatched)->Iterations(7000);

} // namespace

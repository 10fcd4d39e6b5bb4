#include "Platform/Linux/LinuxThreads.h"
#include "Platform/Simulated/SimulatedMachine.h"
#include "Platform/TemporaryRoot.h"
#include "Programming/UsersProgramming.h"

#include <benchmark/benchmark.h>

namespace
{

/// Its threads sleep and are woken as those of users do.
class MachineWithRealThreads : public Platform::SimulatedMachine
{
public:
    Platform::Threads &threads() override { return threads_; }

private:
    Platform::LinuxThreads threads_;
};

} // namespace

/// Benchmarks run on the simulated machine, with a home folder of their own.
int main(int argc, char **argv)
{
    const Platform::TemporaryRoot root;
    MachineWithRealThreads machine;
    connectUsersProgramming();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
    return 0;
}

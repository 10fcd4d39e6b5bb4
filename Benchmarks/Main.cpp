#include "Platform/Folders.h"
#include "Platform/Simulated/SimulatedMachine.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

/// Benchmarks run on the simulated machine, with a home folder of their own.
int main(int argc, char **argv)
{
    QTemporaryDir root;
    Platform::Folders::setRoot(root.path());
    Platform::SimulatedMachine machine;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
    return 0;
}

#include "Devices/Sources/SourceController.h"
#include "Editor/Palette/PaletteWindowController.h"
#include "Platform/Simulated/SimulatedMachine.h"

#include <QApplication>

#include <benchmark/benchmark.h>

#include <list>

using namespace Platform;

namespace
{

void settle()
{
    static_cast<SimulatedMachine &>(Machine::current()).settle();
    QApplication::processEvents();
}

/// Twenty different pads, each with 500 buttons.
struct Pads {
    Pads()
    {
        SourceController::sharedSourceController();
        const QByteArray descriptor =
            QByteArray::fromHex("05 01  09 04  A1 01  05 09  19 01  2A F4 01  15 00  25 01  75 01  96 F4 01  "
                                "81 02  95 04  81 01  C0");
        for (quint16 i = 0; i < 20; ++i) {
            const HIDModel model{0x05F3, quint16(0x7000 + i), "Testwerk", QString("Pad %1").arg(i + 10),
                                 descriptor};
            all.emplace_back(static_cast<SimulatedMachine &>(Machine::current()), model)
                .attach(SimulatedHID::firstPort + i);
        }
        settle();
    }
    ~Pads()
    {
        all.clear();
        settle();
    }

    std::list<SimulatedHID> all;
};

/// Until it is painted.
void openAgainAndAgain(benchmark::State &state)
{
    for (auto _ : state) {
        auto palette = std::make_unique<PaletteWindowController>(nullptr);
        palette->show();
        settle();
        state.PauseTiming();
        palette.reset();
        state.ResumeTiming();
    }
}

void openPalette(benchmark::State &state)
{
    const Pads pads;
    openAgainAndAgain(state);
}
BENCHMARK(openPalette)->Unit(benchmark::kMillisecond)->Iterations(50);

/// With one pad of 128 keys: the product that has 260 lights, and one that has none.
void openPaletteOfOnePad(benchmark::State &state)
{
    SourceController::sharedSourceController();
    SimulatedHID pad(static_cast<SimulatedMachine &>(Machine::current()),
                     {0x05F3, quint16(state.range()), "Testwerk", "Pad",
                      QByteArray::fromHex("050C 0901 A101 7508 9524 8101 9523 9101 C0")});
    pad.attach();
    settle();
    openAgainAndAgain(state);
    pad.detach();
    settle();
}
BENCHMARK(openPaletteOfOnePad)->Arg(1227)->Arg(1290)->Unit(benchmark::kMillisecond)->Iterations(50);

/// The selected device goes and comes again. Without a palette (0) this is what the device itself costs.
void replugDevice(benchmark::State &state)
{
    Pads pads;
    std::optional<PaletteWindowController> palette;
    if (state.range())
        palette.emplace(nullptr).show();
    for (auto _ : state) {
        pads.all.back().detach();
        settle();
        pads.all.back().attach(SimulatedHID::firstPort + 19);
        settle();
    }
}
BENCHMARK(replugDevice)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(50);

} // namespace

#include "Devices/Sources/SourceController.h"
#include "Devices/Types/KnownDevicesController.h"
#include "Platform/Simulated/SimulatedMachine.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Sources/ControlElements.h"
#include "Programming/Tree/RootGroup.h"

#include <benchmark/benchmark.h>

using namespace Platform;

namespace
{

/// Eight buttons.
const HIDModel model{1, 2, "Testwerk", "Buttons",
                     QByteArray::fromHex("05010905A101 0509190129081500250175019508 8102 C0")};

/// From the arrival of a report to the changed output of the block that stands for the button.
void reportToButton(benchmark::State &state)
{
    constexpr int reports = 1000;
    auto &machine = static_cast<SimulatedMachine &>(Machine::current());
    SourceController &controller = SourceController::sharedSourceController();
    SimulatedHID buttons(machine, model);
    buttons.attach();
    do // until a thread has opened it
        machine.settle();
    while (controller.allSources().empty() || !controller.allSources().front()->active());

    const auto source = controller.allSources().front();
    const auto button =
        KnownDevicesController::sharedController().elementTypeForElement(*source->device()->buttons()[0]);
    const auto root = RootGroup::defaultRootGroup();
    root->buildPages({QVariantMap{{"Type", "Page"},
                                  {"Elements", QVariantList{SourceElement::dictionaryForElement(
                                                   *button, source->device()->attributes())}}}});
    root->enable();
    const auto page = as<ElementPage>(root->children().back());
    const OutputConnection &output = *page->elements().front()->connections().outputAtIndex(0);

    qint8 pressed = 0;
    for (auto _ : state) {
        state.PauseTiming();
        for (int i = 0; i < reports; ++i)
            buttons.sendReport(QByteArray(1, pressed ^= 1));
        buttons.sendReport(QByteArray(1, pressed ^= 1));
        state.ResumeTiming();
        machine.settle();
        if (output.value() != pressed)
            state.SkipWithError("a press did not arrive");
    }
    state.counters["each report"] =
        benchmark::Counter(double(state.iterations()) * (reports + 1),
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
    root->removeChild(page);
}
BENCHMARK(reportToButton);

} // namespace

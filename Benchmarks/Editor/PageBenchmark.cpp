#include "Basics/ElementIdentifier.h"
#include "Editor/Page/PageView.h"
#include "Kit/Look.h"
#include "Platform/Simulated/SimulatedMachine.h"
#include "Platform/TemporaryRoot.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/UsersProgramming.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include <benchmark/benchmark.h>

using namespace Platform;

namespace
{

constexpr int columns = 20;
constexpr int blockCount = 2000;
constexpr double frameSeconds = 1.0 / 60;

/// One chain through all blocks, column by column, in a view that fills a screen. Every point flashes.
class FlashingPage
{
public:
    FlashingPage()
    {
        QVariantList elements;
        QVariantMap wires;
        quint64 previous = 0;
        for (int i = 0; i < blockCount; ++i) {
            const quint64 identifier = generateIdentifier();
            const int row = i % (blockCount / columns), column = i / (blockCount / columns);
            QVariantMap element{
                {"Type", "NOT"},
                {"Identifier", vxwStringWithElementIdentifier(identifier)},
                {"Location", stringFromPoint(QPointF(column * 220 + row % 2 * 30, row * 60))}};
            if (i % 50 == 5)
                element.insert("Note", QVariantMap{{"Text", "A note"}, {"DrawLeader", true}});
            elements << element;
            if (previous)
                wires.insert(vxwStringWithElementIdentifier(identifier + 0x80),
                             vxwStringWithElementIdentifier(previous));
            previous = identifier;
        }
        root_->buildPages({QVariantMap{{"Type", "Page"}, {"Elements", elements}, {"Connections", wires}}});
        root_->enable();
        root_->pageController()->updatePages();
        page = as<ElementPage>(root_->children().front());
        view.resize(1700, 1000);
        view.displayPage(page);
        view.show();
        QApplication::processEvents();
    }

    /// A sixtieth of a second passes. Ten times a second every value changes.
    void live()
    {
        if (frames_++ % 6 == 0) {
            for (const auto &block : page->elements())
                block->output().changeValueTo(frames_ / 6 % 2, true);
        }
        static_cast<SimulatedMachine &>(Machine::current()).advance(frameSeconds);
    }

    void mouse(QEvent::Type type, const QPointF &point)
    {
        QMouseEvent event(type, point, point, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(view.viewport(), &event);
    }

    PageView view;
    std::shared_ptr<ElementPage> page;

private:
    std::shared_ptr<RootGroup> root_ = std::make_shared<RootGroup>();
    int frames_ = 0;
};

/// Adds up the processor time of a frame's parts, and tells it in percent of a sixtieth of a second.
class Shares
{
public:
    explicit Shares(benchmark::State &state) : state_(state) {}

    void measure(const std::string &part, const std::function<void()> &work)
    {
        const std::clock_t start = std::clock();
        work();
        benchmark::Counter &share = state_.counters[part + " %"];
        share.flags = benchmark::Counter::kAvgIterations;
        share.value += 100.0 * double(std::clock() - start) / CLOCKS_PER_SEC / frameSeconds;
    }

private:
    benchmark::State &state_;
};

void framesWhile(benchmark::State &state, FlashingPage &flashing, const std::function<void(int)> &input)
{
    Shares shares(state);
    int frame = 0;
    for (auto _ : state) {
        shares.measure("input", [&] { input(frame++); });
        shares.measure("values", [&] { flashing.live(); });
        shares.measure("painting", [&] { flashing.view.viewport()->repaint(); });
    }
}

void scrollingAFlashingPage(benchmark::State &state)
{
    FlashingPage flashing;
    framesWhile(state, flashing, [&](int frame) {
        flashing.view.horizontalScrollBar()->setValue(frame * 7 % 2500);
        flashing.view.verticalScrollBar()->setValue(frame * 13 % 4500);
    });
}
BENCHMARK(scrollingAFlashingPage)->Unit(benchmark::kMillisecond)->Iterations(300);

void draggingOnAFlashingPage(benchmark::State &state)
{
    FlashingPage flashing;
    const Blocks blocks = flashing.page->elements();
    flashing.view.editor().selection.select({blocks.begin(), blocks.begin() + state.range()});
    flashing.mouse(QEvent::MouseButtonPress, {30, 20});
    framesWhile(state, flashing, [&](int frame) {
        flashing.mouse(QEvent::MouseMove, QPointF(40 + frame * 5 % 1500, 30 + frame * 3 % 900));
    });
    flashing.view.displayPage(nullptr);
}
BENCHMARK(draggingOnAFlashingPage)
    ->Arg(1)
    ->Arg(20)
    ->Arg(blockCount)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(300);

/// The argument is the screen's scale.
void partsOfAFrame(benchmark::State &state)
{
    FlashingPage flashing;
    const QRect area(flashing.view.viewport()->rect());
    const auto scale = qreal(state.range());
    QImage screen(area.size() * scale, QImage::Format_RGB32);
    screen.setDevicePixelRatio(scale);
    Shares shares(state);
    for (auto _ : state) {
        flashing.live();
        QPainter painter(&screen);
        Blocks blocks;
        std::optional<PagePainter> page;
        shares.measure("grid", [&] { PagePainter::drawBackground(painter, area, true); });
        shares.measure("finding", [&] {
            blocks = flashing.page->elements();
            page.emplace(painter, scale, blocks, area, PagePainter::Options());
        });
        shares.measure("notes", [&] { page->drawNotes(); });
        shares.measure("blocks", [&] { page->drawBodies(); });
        shares.measure("wires", [&] { page->drawWires(); });
        shares.measure("points", [&] { page->drawValues(); });
    }
}
BENCHMARK(partsOfAFrame)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond)->Iterations(120);

} // namespace

/// The benchmarks paint with the software renderer, on no screen.
int main(int argc, char **argv)
{
    const TemporaryRoot root;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    SimulatedMachine machine;
    connectUsersProgramming();
    Look::install();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}

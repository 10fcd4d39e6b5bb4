#include "Basics/CorvaneUndoManager.h"
#include "Basics/ElementIdentifier.h"
#include "Basics/ProgramRole.h"
#include "Platform/PropertyLists/PropertyList.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/RootGroup.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace Platform;

namespace
{

/// Stands for a control of a device.
class ControlElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool actionsEnabled) override { return setOutput(value, actionsEnabled); }
    qint32 value = 0;
};
const ElementClass ControlElement::classObject{"ControlElement",
                                               ActionElement::classObject,
                                               makeElement<ControlElement>,
                                               {.type = "Control", .outputs = {binaryPoint}}};

/// A page with a chain of NOT blocks behind a control, and others beside it that are wired in pairs.
QVariantMap pageDictionary(int chainLength, int others)
{
    QVariantList elements;
    QVariantMap wires;
    quint64 previous = 0;
    for (int i = 0; i <= chainLength + others; ++i) {
        const quint64 identifier = generateIdentifier();
        elements << QVariantMap{{"Type", i == 0             ? "Control"
                                         : i <= chainLength ? "NOT"
                                                            : "Toggle"},
                                {"Identifier", vxwStringWithElementIdentifier(identifier)},
                                {"Enabled", 1},
                                {"Location", QString("{%1, %2}").arg(i % 20 * 200).arg(i / 20 * 60)}};
        if (i && (i <= chainLength || i % 2))
            wires.insert(vxwStringWithElementIdentifier(identifier + 0x80),
                         vxwStringWithElementIdentifier(previous));
        previous = identifier;
    }
    return {{"Type", "Page"}, {"Title", "Page"}, {"Elements", elements}, {"Connections", wires}};
}

std::shared_ptr<RootGroup> rootGroupWith(const QVariantList &pages)
{
    const auto root = std::make_shared<RootGroup>();
    root->buildPages(pages);
    root->enable();
    root->pageController()->updatePages();
    return root;
}

constexpr int chainLength = 400;

/// One change through the chain, on pages with more and more other blocks.
void changeThroughChain(benchmark::State &state)
{
    const auto root = rootGroupWith({pageDictionary(chainLength, int(state.range(0)))});
    const auto page = as<ElementPage>(root->children().front());
    auto &control = static_cast<ControlElement &>(*page->elements().front());
    for (auto _ : state) {
        control.value ^= 1;
        control.requestPageUpdates();
        root->pageController()->updatePages();
    }
    const auto last = page->elements()[chainLength];
    if (last->connections().outputAtIndex(0)->value() != (control.value ^ (chainLength & 1)))
        state.SkipWithError("the change did not arrive");
    state.counters["each block"] = benchmark::Counter(
        double(state.iterations()) * chainLength, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(changeThroughChain)->Arg(0)->Arg(1'000)->Arg(50'000);

/// What a pass costs before any block does: one NOT, or a gate that stays closed before the whole chain.
void changeThatEndsAtOnce(benchmark::State &state, int length, const char *firstType)
{
    QVariantMap dictionary = pageDictionary(length, 1);
    QVariantList elements = dictionary["Elements"].toList();
    QVariantMap first = elements[1].toMap();
    first["Type"] = firstType;
    elements[1] = first;
    dictionary["Elements"] = elements;
    const auto root = rootGroupWith({dictionary});
    const auto page = as<ElementPage>(root->children().front());
    const auto blocks = page->elements();
    if (blocks[1]->connections().inputCount() > 1)
        page->connectionController()->doChangeWires({{&blocks[1]->input(1), &blocks.back()->output()}});
    if (blocks.back()->connections().inputAtIndex(0))
        page->connectionController()->doChangeWires({{&blocks.back()->input(), nullptr}});
    page->resetChildValues();
    auto &control = static_cast<ControlElement &>(*blocks.front());
    for (auto _ : state) {
        control.value ^= 1;
        control.requestPageUpdates();
        root->pageController()->updatePages();
    }
}
BENCHMARK_CAPTURE(changeThatEndsAtOnce, oneBlock, 1, "NOT");
BENCHMARK_CAPTURE(changeThatEndsAtOnce, closedGate, chainLength, "AND");

/// A page of keys, and behind it one with a control that feeds the Modifier by which they are gated.
QVariantList gatedKeys(int count)
{
    QVariantList keys, identifiers;
    for (int i = 0; i < count; ++i) {
        identifiers << vxwStringWithElementIdentifier(generateIdentifier());
        keys << QVariantMap{{"Type", "Button"},
                            {"Identifier", identifiers.back()},
                            {"UseDetachedValue", true},
                            {"Location", QString("{%1, %2}").arg(i % 20 * 200).arg(i / 20 * 60)}};
    }
    QVariantMap page = pageDictionary(1, 0);
    QVariantList elements = page["Elements"].toList();
    QVariantMap modifier = elements[1].toMap();
    modifier.insert({{"Type", "Modifier"}, {"Name", "Shift"}, {"Active When True", identifiers}});
    elements[1] = modifier;
    page["Elements"] = elements;
    return {QVariantMap{{"Type", "Page"}, {"Elements", keys}, {"Connections", QVariantMap()}}, page};
}

/// Edits of a large page in the editor.
void editLargePage(benchmark::State &state, QVariantList (*programming)(), void (*edit)(ElementPage &))
{
    const ProgramRole role = programRole();
    setProgramRole(ProgramRole::Editor);
    const auto root = rootGroupWith(programming());
    for (auto _ : state) {
        edit(*as<ElementPage>(root->children().front()));
        CorvaneUndoManager::currentUndoManager()->undo();
    }
    setProgramRole(role);
}
QVariantList pairs() { return {pageDictionary(0, 2'000)}; }
BENCHMARK_CAPTURE(editLargePage, renameAndUndo, pairs, [](ElementPage &page) {
    page.doChangeTitleTo("Other");
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(editLargePage, joinAllAndUndo, pairs, [](ElementPage &page) {
    double y = 0;
    for (const auto &block : page.elements())
        block->doSetLocationInWorkspace({5'000, y += 28});
})->Unit(benchmark::kMillisecond);
QVariantList chain() { return {pageDictionary(1'000, 0)}; }
BENCHMARK_CAPTURE(editLargePage, deleteChainAndUndo, chain, [](ElementPage &page) {
    page.doRemoveChildren(page.children());
})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(
    editLargePage, pasteGatedKeysAndUndo, [] { return gatedKeys(512); },
    [](ElementPage &page) {
        const auto copies = std::make_shared<ElementPage>();
        copies->buildChildren(page.dictRepresentation());
        copies->hierarchyDidChange();
        page.pastePage(*copies);
    })
    ->Unit(benchmark::kMillisecond);

/// The first press after an edit.
void pressModifierOfManyKeys(benchmark::State &state)
{
    const auto root = rootGroupWith(gatedKeys(int(state.range(0))));
    auto &control =
        static_cast<ControlElement &>(*as<ElementPage>(root->children().back())->elements().front());
    for (auto _ : state) {
        ++ConnectionController::wiring;
        for (control.value = 1; control.value >= 0; --control.value) {
            control.requestPageUpdates();
            root->pageController()->updatePages();
        }
    }
}
BENCHMARK(pressModifierOfManyKeys)->Arg(1'000)->Arg(4'000)->Unit(benchmark::kMillisecond);

/// A letter that comes to the text of a Text block, and goes again.
void typeIntoText(benchmark::State &state)
{
    const ProgramRole role = programRole();
    setProgramRole(ProgramRole::Editor);
    const QVariantMap block{{"Type", "Keyboard String"}};
    const auto root = rootGroupWith({QVariantMap{{"Type", "Page"}, {"Elements", QVariantList{block}}}});
    const auto text = as<ElementPage>(root->children().front())->elements().front();
    const QString shorter(state.range(0), 'a'), longer = shorter + 'a';
    for (auto _ : state) {
        text->doChange("True Text", longer);
        text->doChange("True Text", shorter);
    }
    setProgramRole(role);
}
BENCHMARK(typeIntoText)->Arg(10)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMicrosecond);

/// 50,000 blocks on 500 pages.
const QVariantList &largeProgramming()
{
    static const QVariantList pages = [] {
        QVariantList all;
        for (int i = 0; i < 500; ++i)
            all << pageDictionary(50, 50);
        return all;
    }();
    return pages;
}

struct File {
    File() { writePropertyListFile(path, largeProgramming()); }
    QTemporaryDir folder;
    QString path = folder.filePath("Programming.plist");
};

void loadDocument(benchmark::State &state)
{
    const File file;
    for (auto _ : state)
        benchmark::DoNotOptimize(rootGroupWith(readPropertyListFile(file.path).value.toList()));
}
BENCHMARK(loadDocument)->Unit(benchmark::kMillisecond);

void saveDocument(benchmark::State &state)
{
    const File file;
    const auto root = rootGroupWith(largeProgramming());
    for (auto _ : state)
        writePropertyListFile(file.path, root->arrayRepresentation());
}
BENCHMARK(saveDocument)->Unit(benchmark::kMillisecond);

} // namespace

#include "Support/Programming.h"

#include "Basics/ElementIdentifier.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/UsersProgramming.h"

#include <gtest/gtest.h>

using namespace Platform;

const ElementClass TestSourceElement::classObject{
    "TestSourceElement", ActionElement::classObject, makeElement<TestSourceElement>, {.type = "TestSource"}};
const ElementClass TestGatedElement::classObject{"TestGatedElement",
                                                 ModifiedActionElement::classObject,
                                                 makeElement<TestGatedElement>,
                                                 {.type = "TestGated"}};
const ElementClass TestActorElement::classObject{
    "TestActorElement", ActionElement::classObject, makeElement<TestActorElement>, {.type = "TestActor"}};

namespace
{
/// What programs do at their start.
struct Start : testing::Environment {
    void SetUp() override { connectUsersProgramming(); }
};
[[maybe_unused]] const auto *const start = testing::AddGlobalTestEnvironment(new Start);

constexpr ConnectionRow oneBinaryPoint[] = {{ConnectionType::Binary, 90}};
} // namespace

std::span<const ConnectionRow> TestSourceElement::outputRows() const { return oneBinaryPoint; }
std::span<const ConnectionRow> TestGatedElement::outputRows() const { return oneBinaryPoint; }
std::span<const ConnectionRow> TestActorElement::inputRows() const { return oneBinaryPoint; }

bool TestSourceElement::updateOutputValue(bool actionsEnabled)
{
    connections().outputAtIndex(0)->changeValueTo(next, actionsEnabled);
    return true;
}

bool TestGatedElement::modifierChanged(ModifierElement &modifier)
{
    const bool changed = ModifiedActionElement::modifierChanged(modifier);
    if (changed && updateOnModifierChange())
        requestPageUpdates();
    return changed;
}

bool TestGatedElement::updateOutputValue(bool actionsEnabled)
{
    if (const auto value = gatedValue(next))
        connections().outputAtIndex(0)->changeValueTo(*value, actionsEnabled);
    return true;
}

QString TestDocument::identifier(const QString &name)
{
    quint64 &identifier = identifiers_[name];
    if (!identifier)
        identifier = generateIdentifier();
    return vxwStringWithElementIdentifier(identifier);
}

QVariantMap TestDocument::page(const std::vector<Block> &blocks, const QStringList &wires,
                               const QVariantMap &settings)
{
    QVariantList elements;
    for (const Block &block : blocks) {
        QVariantMap element = block.settings;
        element.insert("Identifier", identifier(block.name));
        element.insert("Type", block.type);
        element.insert("Location", QString("{%1, 0}").arg(200 * elements.size()));
        elements << element;
    }
    QVariantMap connections;
    for (const QString &wire : wires) {
        const QStringList ends = wire.split('>');
        const QStringList target = ends[1].split(':');
        const quint64 input = identifiers_.value(target[0]) + 0x80 + target.value(1).toUInt();
        connections.insert(vxwStringWithElementIdentifier(input), identifier(ends[0]));
    }
    QVariantMap dictionary = settings;
    dictionary.insert({{"Type", "Page"}, {"Elements", elements}, {"Connections", connections}});
    return dictionary;
}

QVariantMap TestDocument::group(const QVariantList &children, const QVariantMap &settings)
{
    QVariantMap dictionary = settings;
    dictionary.insert({{"Type", "Group"}, {"Pages", children}});
    return dictionary;
}

std::shared_ptr<CorvaneElement> TestDocument::find(const QString &name) const
{
    return RootGroup::defaultRootGroup()->currentElementController()->elementForIdentifier(
        identifiers_.value(name), true);
}

ActionElement &TestDocument::block(const QString &name) const
{
    const auto element = find(name);
    if (!element)
        qFatal("There is no block %s", qPrintable(name));
    return static_cast<ActionElement &>(*element);
}

void TestDocument::send(const QString &name, qint32 value) const
{
    auto &source = block<TestSourceElement>(name);
    source.next = value;
    source.requestPageUpdates();
    RootGroup::defaultRootGroup()->pageController()->updatePages();
}

void TestDocument::settle(const QString &name, qint32 value) const
{
    auto &source = block<TestSourceElement>(name);
    source.next = value;
    source.requestSettling();
}

Programming::Programming(const std::vector<Block> &blocks, const QStringList &wires,
                         const QVariantMap &pageSettings)
    : dictionary_(TestDocument::page(blocks, wires, pageSettings))
{
    const auto root = RootGroup::defaultRootGroup();
    root->buildPages({dictionary_});
    page_ = as<ElementPage>(root->children().back());
    root->enable();
    root->pageController()->updatePages();
}

Programming::~Programming() { RootGroup::defaultRootGroup()->removeChild(page_); }

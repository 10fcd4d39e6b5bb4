#include "Common/Elements/Programming.h"

#include "Common/Elements/ElementIdentifier.h"

using namespace Platform;

const ElementClass TestSourceElement::classObject{
    "TestSourceElement", ActionElement::classObject, makeElement<TestSourceElement>, {.type = "TestSource"}};

std::span<const ConnectionRow> TestSourceElement::outputRows() const
{
    static constexpr ConnectionRow rows[] = {{ConnectionType::Binary, 90}};
    return rows;
}

bool TestSourceElement::updateOutputValue(bool actionsEnabled, bool)
{
    connections().outputAtIndex(0)->changeValueTo(next, actionsEnabled);
    return true;
}

Programming::Programming(const std::vector<Block> &blocks, const QStringList &wires, const QVariantMap &pageSettings)
{
    QVariantList elements;
    for (const Block &block : blocks) {
        const quint64 identifier = generateIdentifier();
        identifiers_.insert(block.name, identifier);
        QVariantMap element = block.settings;
        element.insert("Identifier", vxwStringWithElementIdentifier(identifier));
        element.insert("Type", block.type);
        element.insert("Location", QString("{%1, 0}").arg(200 * elements.size()));
        elements << element;
    }
    QVariantMap connections;
    for (const QString &wire : wires) {
        const QStringList ends = wire.split('>');
        const QStringList target = ends[1].split(':');
        const quint64 input = identifiers_.value(target[0]) + 0x80 + target.value(1).toUInt();
        connections.insert(vxwStringWithElementIdentifier(input),
                           vxwStringWithElementIdentifier(identifiers_.value(ends[0])));
    }
    dictionary_ = pageSettings;
    dictionary_.insert({{"Type", "Page"}, {"Elements", elements}, {"Connections", connections}});

    const auto root = RootGroup::defaultRootGroup();
    root->buildPages({dictionary_});
    page_ = as<ElementPage>(root->children().back());
    root->enable();
    root->pageController()->updatePagesWithActionsEnabled(false);
}

Programming::~Programming() { RootGroup::defaultRootGroup()->removeChild(page_); }

ActionElement &Programming::block(const QString &name) const
{
    const quint64 identifier = identifiers_.value(name);
    for (const auto &element : page_->elements())
        if (element->identifier() == identifier)
            return *element;
    qFatal("There is no block %s", qPrintable(name));
}

void Programming::send(const QString &name, qint32 value, size_t)
{
    auto &source = block<TestSourceElement>(name);
    source.next = value;
    source.requestPageUpdates(1, false);
    RootGroup::defaultRootGroup()->pageController()->updatePagesWithActionsEnabled(true);
}

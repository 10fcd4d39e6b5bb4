#include "Simulator/ProgrammingText.h"

#include "Basics/ElementIdentifier.h"
#include "Programming/Page/ActionElement.h"
#include "Simulator/BlockTypes.h"
#include "Simulator/ScenarioError.h"

namespace
{

constexpr quint64 firstInput =
    0x80; ///< what inputs add to the identifier of their block; outputs count from 0

/// "name", then perhaps the mark and a number.
std::pair<QString, qsizetype> nameAndNumber(const QString &text, QChar mark)
{
    const qsizetype at = text.indexOf(mark);
    bool isNumber = true;
    const qsizetype number = at < 0 ? 0 : text.sliced(at + 1).toUShort(&isNumber);
    if (!isNumber)
        throw ScenarioError{text + " has no number behind the " + mark};
    return {at < 0 ? text : text.first(at), number};
}

} // namespace

QList<ProgrammingText::Collection> &ProgrammingText::collections()
{
    QList<Collection> *level = &roots_;
    for (qsizetype depth = 0; depth < groupDepth_; ++depth)
        level = &level->last().children;
    return *level;
}

void ProgrammingText::addCollection(const QString &type, const QString &title, QVariantMap settings)
{
    settings.insert({{"Type", type}, {"Title", title}});
    checkedElement(settings);
    collections().append({settings});
}

void ProgrammingText::beginGroup(const QString &title, const QVariantMap &settings)
{
    addCollection("Group", title, settings);
    ++groupDepth_;
}

void ProgrammingText::endGroup()
{
    if (groupDepth_ == 0)
        throw ScenarioError{"there is no group to end"};
    --groupDepth_;
}

void ProgrammingText::addPage(const QString &title, const QVariantMap &settings)
{
    addCollection("Page", title, settings);
}

ProgrammingText::Collection &ProgrammingText::currentPage()
{
    if (collections().isEmpty() || collections().last().settings.value("Type") != "Page")
        throw ScenarioError{"there is no page yet"};
    return collections().last();
}

ProgrammingText::Block &ProgrammingText::block(const QString &name)
{
    const auto found = blocks_.find(name);
    if (found == blocks_.end())
        throw ScenarioError{"there is no block " + name};
    return *found;
}

void ProgrammingText::addBlock(const QString &name, const QString &type, const QVariantMap &settings)
{
    if (blocks_.contains(name))
        throw ScenarioError{"there is a block " + name + " already"};
    QStringList &blocks = currentPage().blocks;
    Block added{generateIdentifier(), settings};
    added.settings.insert({{"Type", type}, {"Identifier", vxwStringWithElementIdentifier(added.identifier)}});
    const auto made = Platform::as<ActionElement>(checkedElement(added.settings));
    if (!made)
        throw ScenarioError{"there is no block type " + type};
    for (const auto &point : made->connections().inputs())
        added.inputs << point->type();
    for (const auto &point : made->connections().outputs())
        added.outputs << point->type();
    if (!settings.contains("Location"))
        added.settings.insert("Location", QString("{%1, 0}").arg(200 * blocks.size()));
    blocks_.insert(name, added);
    blocks << name;
}

void ProgrammingText::addWire(const QString &wire)
{
    const QStringList stops = wire.split('>');
    if (stops.size() < 2)
        throw ScenarioError{"a wire needs a > between two blocks"};
    for (qsizetype i = 1; i < stops.size(); ++i) {
        const auto [from, output] = nameAndNumber(stops[i - 1].section(':', 0, 0), '.');
        const auto [to, input] = nameAndNumber(stops[i].section('.', 0, 0), ':');
        if (output >= block(from).outputs.size())
            throw ScenarioError{QString("%1 has no output %2; they count from 0").arg(from).arg(output)};
        if (input >= block(to).inputs.size())
            throw ScenarioError{QString("%1 has no input %2; they count from 0").arg(to).arg(input)};
        if (block(from).outputs[output] != block(to).inputs[input])
            throw ScenarioError{"the points of " + from + " and " + to + " are of different types"};
        Collection &page = currentPage();
        if (!page.blocks.contains(from) || !page.blocks.contains(to))
            throw ScenarioError{from + " and " + to + " are not both on this page"};
        const QString end = vxwStringWithElementIdentifier(block(to).identifier + firstInput + input);
        if (page.wires.contains(end))
            throw ScenarioError{QString("input %1 of %2 has a wire already").arg(input).arg(to)};
        page.wires.insert(end, vxwStringWithElementIdentifier(block(from).identifier + output));
    }
}

void ProgrammingText::addRequirement(const QString &name, const QString &modifier, bool isOn)
{
    if (block(modifier).settings.value("Type") != "Modifier")
        throw ScenarioError{modifier + " is no Modifier block"};
    const QString required = vxwStringWithElementIdentifier(block(name).identifier);
    QVariant &gated = block(modifier).settings[isOn ? "Active When True" : "Active When False"];
    gated = gated.toList() << required;
}

QVariantList ProgrammingText::dictionariesOf(const QList<Collection> &collections) const
{
    QVariantList dictionaries;
    for (const Collection &collection : collections) {
        QVariantMap dictionary = collection.settings;
        if (dictionary.value("Type") == "Group") {
            dictionary.insert("Pages", dictionariesOf(collection.children));
        } else if (dictionary.value("Type") == "Page") {
            QVariantList elements;
            for (const QString &name : collection.blocks)
                elements << blocks_[name].settings;
            dictionary.insert({{"Elements", elements}, {"Connections", collection.wires}});
        }
        dictionaries << dictionary;
    }
    return dictionaries;
}

QVariantList ProgrammingText::takePages()
{
    const QVariantList pages = dictionariesOf(roots_);
    *this = {};
    return pages;
}

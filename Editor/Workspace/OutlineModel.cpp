#include "Editor/Workspace/OutlineModel.h"

#include "Basics/CorvanePrefs.h"
#include "Kit/Look.h"

using namespace Platform;
using namespace ProgrammingItems;

namespace
{

/// What a row shows.
struct RowFace {
    explicit RowFace(const CorvaneElement &item)
        : title(item.title()), icon(iconForElement(item)), state(item.enabledState())
    {
        if (hasApplicationCondition(item))
            debug = static_cast<const ElementGroup &>(item).debug();
    }
    bool operator==(const RowFace &) const = default;

    QString title;
    QString icon;
    EnabledState state;
    std::optional<bool> debug;
};

QString explanation(const CorvaneElement &item, const RowFace &face, int column)
{
    if (column == OutlineModel::Enabled)
        return localized("This %@ is %@", localized(kindOf(item).name), item.localizedEnabledState());
    if (column != OutlineModel::Debug || !face.debug)
        return {};
    return *face.debug
               ? localized(
                     "This group is active in Gantrix, even if the application requirements are not met")
               : localized("This group is active only if its application requirements are met");
}

} // namespace

struct OutlineModel::Node {
    Node(const Item &shown, Node *above) : item(shown), parent(above), face(*shown) {}

    /// The number of children when it is none of them.
    int rowOf(const CorvaneElement *child, int from = 0) const
    {
        const auto isIt = [&](const auto &node) { return node->item.get() == child; };
        return int(std::find_if(children.begin() + from, children.end(), isIt) - children.begin());
    }

    Item item;
    Node *parent;
    RowFace face;
    std::vector<std::unique_ptr<Node>> children;
};

OutlineModel::OutlineModel() : root_(std::make_unique<Node>(RootGroup::defaultRootGroup(), nullptr))
{
    synchronize();
}

OutlineModel::~OutlineModel() = default;

void OutlineModel::synchronize() { synchronize(*root_); }

void OutlineModel::synchronize(Node &node)
{
    if (const RowFace face(*node.item); node.parent && face != node.face) {
        node.face = face;
        const QModelIndex changed = indexOf(node);
        Q_EMIT dataChanged(changed, changed.siblingAtColumn(ColumnCount - 1));
    }
    const Group group = as<ElementGroup>(node.item);
    if (!group)
        return;

    const QModelIndex here = indexOf(node);
    auto &nodes = node.children;
    for (int row = int(nodes.size()); row-- > 0;) {
        if (group->hasChild(nodes[size_t(row)]->item.get(), false))
            continue;
        beginRemoveRows(here, row, row);
        const auto leaving = std::move(nodes[size_t(row)]);
        nodes.erase(nodes.begin() + row);
        endRemoveRows();
    }
    int row = 0;
    for (const Item &child : Items(group->children())) {
        const int found = node.rowOf(child.get(), row);
        if (found == int(nodes.size())) {
            beginInsertRows(here, row, row);
            nodes.insert(nodes.begin() + row, std::make_unique<Node>(child, &node));
            endInsertRows();
        } else if (found != row) {
            beginMoveRows(here, found, found, here, row);
            std::rotate(nodes.begin() + row, nodes.begin() + found, nodes.begin() + found + 1);
            endMoveRows();
        }
        synchronize(*nodes[size_t(row++)]);
    }
}

bool OutlineModel::isOutdated(const CorvaneElement &item) const
{
    const QModelIndex row = indexOf(item);
    return row.isValid() && nodeAt(row).face.state != item.enabledState();
}

OutlineModel::Node &OutlineModel::nodeAt(const QModelIndex &index) const
{
    return index.isValid() ? *static_cast<Node *>(index.internalPointer()) : *root_;
}

Item OutlineModel::itemAt(const QModelIndex &index) const { return nodeAt(index).item; }

QModelIndex OutlineModel::indexOf(const Node &node) const
{
    return node.parent ? createIndex(node.parent->rowOf(node.item.get()), 0, &node) : QModelIndex();
}

QModelIndex OutlineModel::indexOf(const CorvaneElement &item) const
{
    const auto container = item.parent();
    const QModelIndex above = container ? indexOf(*container) : QModelIndex();
    return index(nodeAt(above).rowOf(&item), 0, above);
}

QModelIndex OutlineModel::index(int row, int column, const QModelIndex &parent) const
{
    return hasIndex(row, column, parent)
               ? createIndex(row, column, nodeAt(parent).children[size_t(row)].get())
               : QModelIndex();
}

QModelIndex OutlineModel::parent(const QModelIndex &index) const
{
    return index.isValid() ? indexOf(*nodeAt(index).parent) : QModelIndex();
}

int OutlineModel::rowCount(const QModelIndex &parent) const
{
    return parent.column() > 0 ? 0 : int(nodeAt(parent).children.size());
}

QVariant OutlineModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const Node &node = nodeAt(index);
    const RowFace &face = node.face;
    const int column = index.column();
    if (role == IsActiveRole)
        return face.state == EnabledState::Active;
    if (role == Qt::DisplayRole && column == Hierarchy)
        return face.title;
    if (role == Qt::DecorationRole && column == Hierarchy && !face.icon.isEmpty())
        return Look::listIcon(face.icon);
    if (role == DebugRole && column == Debug && face.debug)
        return *face.debug;
    if (role == Qt::CheckStateRole && column == Enabled)
        return face.state == EnabledState::Disabled ? Qt::Unchecked : Qt::Checked;
    if (column != Hierarchy && (role == Qt::AccessibleTextRole || role == Qt::ToolTipRole))
        return explanation(*node.item, face, column);
    return {};
}

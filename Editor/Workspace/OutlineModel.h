#pragma once

#include "Editor/Shared/ProgrammingItems.h"

#include <QAbstractItemModel>

/// The user's programming as rows. It answers from a copy of the tree's shape, so that it can tell its views
/// exactly which rows came, went and changed. A reset would lose what is expanded and where the view stands.
class OutlineModel : public QAbstractItemModel
{
public:
    enum Column { Hierarchy, Debug, Enabled, ColumnCount };
    /// Booleans: whether the item runs; whether it ignores its condition, if it has one.
    enum Role { IsActiveRole = Qt::UserRole, DebugRole };

    OutlineModel();
    ~OutlineModel() override;

    /// Catches up with the programming.
    void synchronize();
    /// Whether the item was enabled or disabled since then.
    bool isOutdated(const CorvaneElement &item) const;

    /// The root group for the invalid index.
    ProgrammingItems::Item itemAt(const QModelIndex &index) const;
    /// Invalid for what has no row.
    QModelIndex indexOf(const CorvaneElement &item) const;

    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return ColumnCount; }
    QVariant data(const QModelIndex &index, int role) const override;

private:
    struct Node;
    Node &nodeAt(const QModelIndex &index) const;
    QModelIndex indexOf(const Node &node) const;
    void synchronize(Node &node);

    std::unique_ptr<Node> root_;
};

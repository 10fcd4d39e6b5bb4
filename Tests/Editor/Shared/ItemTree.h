#pragma once

#include "Basics/CorvaneUndoManager.h"
#include "Editor/Shared/ProgrammingItems.h"
#include "Programming/Page/ElementPage.h"

#include <gtest/gtest.h>

/// The user's programming, written as its shape: a group has its children in brackets, and a minus stands
/// before what is switched off.
class ItemTree : public testing::Test
{
protected:
    using Item = ProgrammingItems::Item;
    using Items = ProgrammingItems::Items;

    static constexpr char start[] = "A[a1,a2,a3,B[b1]],C[c1],p";

    ItemTree()
    {
        ElementGroup &a = add<ElementGroup>(*root, "A");
        for (const char *title : {"a1", "a2", "a3"})
            add<ElementPage>(a, title);
        add<ElementPage>(add<ElementGroup>(a, "B"), "b1");
        add<ElementPage>(add<ElementGroup>(*root, "C"), "c1");
        add<ElementPage>(*root, "p");
        root->hierarchyDidChange();
        root->enable();
    }
    ~ItemTree() override
    {
        undoManager->removeAllActions();
        root->removeAllChildren();
    }

    template <class T>
    static T &add(ElementCollection &parent, const QString &title)
    {
        const auto child = std::make_shared<T>();
        child->setTitle(title);
        parent.addChild(child);
        return *child;
    }

    static QString shapeOf(const Items &items, bool deep = true)
    {
        QStringList shapes;
        for (const Item &each : items) {
            const auto group = deep ? Platform::as<ElementGroup>(each) : nullptr;
            shapes << (deep && each->enabledState() == EnabledState::Disabled ? "-" : "") + each->title() +
                          (group ? '[' + shapeOf(group->children()) + ']' : QString());
        }
        return shapes.join(',');
    }
    QString shape() const { return shapeOf(root->children()); }

    /// The root group for no title.
    Item item(const QString &title) const
    {
        for (const Item &each : root->allDescendants())
            if (!title.isEmpty() && each->title() == title)
                return each;
        EXPECT_EQ(title, "");
        return root;
    }
    ProgrammingItems::Group group(const QString &title) const
    {
        return Platform::as<ElementGroup>(item(title));
    }
    Items items(const QString &titles) const
    {
        Items found;
        for (const QString &title : titles.split(',', Qt::SkipEmptyParts))
            found.push_back(item(title));
        return found;
    }

    void undo() const
    {
        undoManager->endTurn();
        undoManager->undo();
    }

    const std::shared_ptr<RootGroup> root = RootGroup::defaultRootGroup();
    const std::shared_ptr<CorvaneUndoManager> undoManager = CorvaneUndoManager::currentUndoManager();
};

#pragma once

#include "Programming/Page/PageController.h"
#include "Programming/SharedValues/SharedValueController.h"
#include "Programming/Tree/ElementGroup.h"

extern const Platform::NotificationName RootGroupEnabledStateChanged;
/// The user's programming is safe on the disk.
extern const Platform::NotificationName RootGroupWasWritten;
extern const Platform::NotificationName RootGroupModifierHierarchyDidChangeNotification;

/// The root of a programming tree. The default one holds the user's programming; others live shortly, to turn
/// copies and imports into elements.
class RootGroup : public ElementGroup
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    RootGroup();

    static std::shared_ptr<RootGroup> defaultRootGroup();
    /// New elements from copied collections, for the caller to put into a tree. Their identifiers are new,
    /// and `identifierMap` is told which were replaced. What was cut keeps those that the user's programming
    /// doesn't have, so that what refers to it finds it again.
    static Elements pastedChildrenFromArray(const QVariantList &dictionaries, bool inFuture,
                                            IdentifierMap *identifierMap = nullptr, bool wasCut = false);

    /// How many elements a list of a document describes, at any depth, and how many a save would write.
    static size_t countOfStored(const QVariant &list);
    static size_t countOfBuilt(const ElementCollection &collection);

    /// Loads the user's programming, which is added to the present children.
    void rebuild();
    /// Answers whether the programming is safe on the disk, and tells why not.
    bool writeToFile(QString *problem = nullptr);
    /// What the programming document holds.
    QVariantList arrayRepresentation() const;

    /// Null in a root group that became part of another tree.
    PageController *pageController() const { return pageController_.get(); }
    SharedValueController &sharedValueController() const { return *sharedValueController_; }

    void suspend();
    void resume();

    PageController *currentPageController() const override;
    std::shared_ptr<RootGroup> rootGroup() const override
    {
        return std::static_pointer_cast<RootGroup>(shared(const_cast<RootGroup *>(this)));
    }
    QString path() const override { return {}; }
    void buildPages(const QVariantList &dictionaries) override;
    void wasAddedToParent() override;
    void enable() override;
    void disable() override;
    void registerModifier(const std::shared_ptr<ModifierElement> &modifier) override;
    void unregisterModifier(const std::shared_ptr<ModifierElement> &modifier) override;
    void modifierHierarchyDidChange() override;

private:
    std::unique_ptr<PageController> pageController_;
    std::shared_ptr<SharedValueController> sharedValueController_;
};

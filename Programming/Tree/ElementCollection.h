#pragma once

#include "Programming/Modifiers/ModifierController.h"
#include "Programming/Tree/CorvaneElement.h"

extern const Platform::NotificationName ElementCollectionEnabledStateChanged;
extern const Platform::NotificationName ElementCollectionCanActivateChildrenDidChangeNotification;
extern const Platform::NotificationName ElementCollectionChildrenWillChangeNotification;
extern const Platform::NotificationName ElementCollectionChildrenDidChangeNotification;
extern const Platform::NotificationName ElementCollectionChildrenChanged;
extern const Platform::NotificationName ElementCollectionTitleChanged;
extern const Platform::NotificationName CorvaneElementInvalidatedPreviewImageNotification;
inline const QString ElementCollectionNewChildArrayKey = "ElementCollectionNewChildArrayKey";

/// What an exported collection needs beside itself.
struct ExportDependencies {
    std::vector<std::shared_ptr<Platform::Object>> deviceTypes;
    QVariantList midiOutputs; ///< their attributes
    std::vector<std::shared_ptr<Platform::Object>> virtualDevices;
    std::vector<quint64> sharedValueIdentifiers;

    /// Adds what is not there yet.
    void merge(const ExportDependencies &others);
};

/// Base of every container of the programming tree. While it is the top of a tree, its registries serve all
/// of it.
class ElementCollection : public CorvaneElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    using Elements = std::vector<std::shared_ptr<CorvaneElement>>;

    ElementCollection();
    ~ElementCollection() override;

    /// The collection that the dictionary describes, still without its children.
    static std::shared_ptr<ElementCollection> collectionWithDictionary(const QVariantMap &dictionary);

    QString title() const override { return title_; }
    void setTitle(const QString &title) { title_ = title; }
    /// The titles on the way from the top-level collection to this one.
    virtual QString path() const;

    // Children, without undo

    const Elements &children() const { return children_; }
    void addChild(const std::shared_ptr<CorvaneElement> &element) { addChild(element, children_.size()); }
    virtual void addChild(const std::shared_ptr<CorvaneElement> &element, size_t atIndex);
    void addChildren(const Elements &elements);
    virtual void removeChild(const std::shared_ptr<CorvaneElement> &element);
    void removeAllChildren();
    std::shared_ptr<CorvaneElement> childAtIndex(size_t index) const;
    std::optional<size_t> indexOfChild(const CorvaneElement *element) const;
    bool hasChild(const CorvaneElement *element, bool deepSearch) const;
    Elements allDescendants() const;
    template <class T>
    std::vector<std::shared_ptr<T>> allDescendantsOfKind() const
    {
        std::vector<std::shared_ptr<T>> found;
        for (const auto &element : children_) {
            if (auto match = Platform::as<T>(element))
                found.push_back(match);
            if (const auto collection = Platform::as<ElementCollection>(element))
                for (auto &match : collection->allDescendantsOfKind<T>())
                    found.push_back(std::move(match));
        }
        return found;
    }

    // Users' edits

    void doChangeTitleTo(const QString &title) { doChange("Title", title); }
    void doAddChildren(const Elements &elements) { doAddChildren(elements, children_.size()); }
    void doAddChildren(const Elements &elements, size_t atIndex);
    virtual void doRemoveChildren(const Elements &elements);

    // Activity

    void enable() override;
    void disable() override;
    void containerWasDisabled() override;
    virtual void enableChildren();
    virtual void disableChildren();
    virtual bool canActivateChildren() const { return enabledState() >= EnabledState::Inactive; }
    virtual void updateChildrenActiveState() {}
    /// Lets a child run or rest, as this active collection wants it.
    virtual void decideActivityOf(CorvaneElement &child) { child.containerWasEnabled(); }
    virtual bool satisfiesTargetAppRequirements() const;
    /// Gives all blocks their initial values.
    virtual void resetChildValues() {}

    // The tree

    /// Builds the children from the dictionary that the collection was made from.
    virtual void buildChildren(const QVariantMap &) {}
    void wasAddedToParent() override;
    void hierarchyWillChange() override;
    void hierarchyDidChange() override;
    void elementsChangedIdentifiers(const IdentifierMap &newIdentifiers) override;
    void tearDown() override;
    void setPasted(bool pasted) override;
    ElementController *currentElementController() const override;
    /// Modifiers on the way of a paste also gate the copies of the blocks that they gate.
    void didPasteElementsWithIdentifierMap(const IdentifierMap &newIdentifiers);

    virtual void registerModifier(const std::shared_ptr<ModifierElement> &modifier);
    virtual void unregisterModifier(const std::shared_ptr<ModifierElement> &modifier);
    virtual void modifierHierarchyWillChange();
    virtual void modifierHierarchyDidChange();
    std::vector<std::shared_ptr<ModifierElement>> availableModifiers() const override;

    virtual ExportDependencies exportDependencies() const;
    /// The collection as a file of exported programming holds it, and under four "Dependent…" keys the lists
    /// of `exportDependencies`, which the writer takes out.
    QVariantMap scratchpadRepresentation() const;
    QStringList settingsLines() const override;

protected:
    ModifierController modifierController_;

private:
    static const Setting settings[];
    QVariant childrenProperty() const;
    bool changeChildrenProperty(const QVariant &value);
    bool changeChildrenTo(const Elements &newChildren);
    void connectModifiers(bool pasted);
    bool changeTitleTo(const QVariant &value);
    QVariant titleProperty() const { return title_; }
    QVariant canDisplayNote() const { return false; }

    QString title_;
    Elements children_;
    mutable std::unique_ptr<ElementController> elementController_;
};

#include "Programming/Tree/ElementCollection.h"

#include "Basics/CorvaneResources.h"
#include "Basics/Localizers.h"
#include "Platform/Log.h"
#include "Programming/Modifiers/ModifierElement.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/Tree/RootGroup.h"

#include <algorithm>
#include <unordered_set>

using namespace Platform;

const NotificationName ElementCollectionEnabledStateChanged{"ElementCollectionEnabledStateChanged"};
const NotificationName ElementCollectionCanActivateChildrenDidChangeNotification{
    "ElementCollectionCanActivateChildrenDidChangeNotification"};
const NotificationName ElementCollectionChildrenWillChangeNotification{
    "ElementCollectionChildrenWillChangeNotification"};
const NotificationName ElementCollectionChildrenDidChangeNotification{
    "ElementCollectionChildrenDidChangeNotification"};
const NotificationName ElementCollectionChildrenChanged{"ElementCollectionChildrenChanged"};
const NotificationName ElementCollectionTitleChanged{"ElementCollectionTitleChanged"};
const NotificationName CorvaneElementInvalidatedPreviewImageNotification{
    "CorvaneElementInvalidatedPreviewImageNotification"};

const Setting ElementCollection::settings[] = {
    {.property = "Children",
     .field = {&ElementCollection::childrenProperty, &ElementCollection::changeChildrenProperty},
     .ownStep = true},
    {.key = "Title", .property = {}, .field = &ElementCollection::title_, .maximum = longestName},
    {.property = "Title",
     .field = {&ElementCollection::titleProperty, &ElementCollection::changeTitleTo},
     .reading = Reading::String,
     .maximum = longestName},
    {.property = "CorvaneElementProperty_CanDisplayNote", .field = {&ElementCollection::canDisplayNote}},
};

const ElementClass ElementCollection::classObject{
    "ElementCollection", CorvaneElement::classObject, nullptr, {.settings = settings}};

ElementCollection::ElementCollection() = default;
ElementCollection::~ElementCollection() = default;

std::shared_ptr<ElementCollection> ElementCollection::collectionWithDictionary(const QVariantMap &dictionary)
{
    const QVariant type = dictionary.value("Type");
    if (!type.isValid()) {
        logFailed("type != nil");
        return nullptr;
    }
    if (!isString(type)) {
        logNotA("type", "text");
        return nullptr;
    }
    const auto kinds = CorvaneResources::subclassesOfClass(&classObject);
    const auto kind = std::ranges::find_if(kinds, [&](const Class *each) {
        return each->make && static_cast<const ElementClass *>(each)->type == type;
    });
    if (kind == kinds.end())
        return nullptr;
    const auto collection = std::static_pointer_cast<ElementCollection>((*kind)->make());
    return collection->initWithDictionary(dictionary) ? collection : nullptr;
}

QString ElementCollection::path() const
{
    const auto container = parent();
    const QString above = container ? container->path() : QString();
    return above.isEmpty() ? title() : formatted("%@ \u2023 %@", above, title());
}

// Children

void ElementCollection::addChild(const std::shared_ptr<CorvaneElement> &element, size_t atIndex)
{
    if (!element)
        return;
    children_.insert(children_.begin() + qsizetype(std::min(atIndex, children_.size())), element);
    element->changeParentTo(shared(this));
    post(CorvaneElementStateChanged, this);
}

void ElementCollection::addChildren(const Elements &elements)
{
    for (const auto &element : elements)
        addChild(element);
}

void ElementCollection::removeChild(const std::shared_ptr<CorvaneElement> &element)
{
    const auto place = std::find(children_.begin(), children_.end(), element);
    if (!element || place == children_.end())
        return;
    const std::shared_ptr<CorvaneElement> kept = element;
    kept->changeParentTo(nullptr);
    children_.erase(std::find(children_.begin(), children_.end(), kept));
    post(CorvaneElementStateChanged, this);
}

void ElementCollection::removeAllChildren()
{
    while (!children_.empty())
        removeChild(children_.back());
}

std::shared_ptr<CorvaneElement> ElementCollection::childAtIndex(size_t index) const
{
    return index < children_.size() ? children_[index] : nullptr;
}

std::optional<size_t> ElementCollection::indexOfChild(const CorvaneElement *element) const
{
    for (size_t i = 0; i < children_.size(); ++i)
        if (children_[i].get() == element)
            return i;
    return {};
}

bool ElementCollection::hasChild(const CorvaneElement *element, bool deepSearch) const
{
    return element && (deepSearch ? element->hasAncestor(this) : element->parent().get() == this);
}

ElementCollection::Elements ElementCollection::allDescendants() const
{
    Elements all = children_;
    for (const auto &element : children_)
        if (const auto collection = as<ElementCollection>(element)) {
            const Elements below = collection->allDescendants();
            all.insert(all.end(), below.begin(), below.end());
        }
    return all;
}

// Users' edits

void ElementCollection::doAddChildren(const Elements &elements, size_t atIndex)
{
    Elements newChildren = children_;
    newChildren.insert(newChildren.begin() + qsizetype(std::min(atIndex, newChildren.size())),
                       elements.begin(), elements.end());
    doChange("Children", QVariant::fromValue(newChildren));
}

void ElementCollection::doRemoveChildren(const Elements &elements)
{
    if (elements.empty())
        return;
    Elements newChildren = children_;
    std::erase_if(newChildren, [&](const auto &child) {
        return std::find(elements.begin(), elements.end(), child) != elements.end();
    });
    doChange("Children", QVariant::fromValue(newChildren));
}

QVariant ElementCollection::childrenProperty() const { return QVariant::fromValue(children_); }

bool ElementCollection::changeChildrenProperty(const QVariant &value)
{
    return changeChildrenTo(value.value<Elements>());
}

bool ElementCollection::changeChildrenTo(const Elements &newChildren)
{
    if (newChildren == children_)
        return false;
    const Pass::Change change;
    const QVariantMap info{{ElementCollectionNewChildArrayKey, QVariant::fromValue(newChildren)}};
    post(ElementCollectionChildrenWillChangeNotification, this, info);
    if (const auto root = rootGroup())
        root->modifierHierarchyWillChange();
    hierarchyWillChange();

    bool changed = false;
    const std::unordered_set<std::shared_ptr<CorvaneElement>> staying(newChildren.begin(), newChildren.end());
    for (const auto &child : Elements(children_)) {
        if (staying.contains(child))
            continue;
        removeChild(child);
        child->hierarchyDidChange();
        changed = true;
    }
    for (size_t i = 0; i < newChildren.size(); ++i) {
        if (hasChild(newChildren[i].get(), false))
            continue;
        addChild(newChildren[i], i);
        changed = true;
    }
    updateChildrenActiveState();

    hierarchyDidChange();
    if (const auto root = rootGroup())
        root->modifierHierarchyDidChange();
    post(ElementCollectionChildrenDidChangeNotification, this, info);
    if (changed)
        post(ElementCollectionChildrenChanged, this);
    return changed;
}

bool ElementCollection::changeTitleTo(const QVariant &value)
{
    const QString title = value.toString();
    if (title.isEmpty() || title == title_)
        return false;
    title_ = title;
    post(ElementCollectionTitleChanged, this);
    return true;
}

// Activity

void ElementCollection::enable()
{
    const EnabledState before = enabledState();
    CorvaneElement::enable();
    if (enabledState() == before)
        return;
    enableChildren();
    post(ElementCollectionEnabledStateChanged, this);
    post(ElementCollectionCanActivateChildrenDidChangeNotification, this);
}

void ElementCollection::disable()
{
    const EnabledState before = enabledState();
    CorvaneElement::disable();
    if (enabledState() == before)
        return;
    disableChildren();
    post(ElementCollectionEnabledStateChanged, this);
    post(ElementCollectionCanActivateChildrenDidChangeNotification, this);
}

void ElementCollection::containerWasDisabled()
{
    CorvaneElement::containerWasDisabled();
    if (enabledState() == EnabledState::Inactive)
        disableChildren();
    post(ElementCollectionEnabledStateChanged, this);
}

void ElementCollection::enableChildren()
{
    const Pass::Change change;
    for (const auto &child : Elements(children_))
        child->containerWasEnabled();
}

void ElementCollection::disableChildren()
{
    const Pass::Change change;
    for (const auto &child : Elements(children_))
        child->containerWasDisabled();
}

bool ElementCollection::satisfiesTargetAppRequirements() const
{
    return !container() || container()->satisfiesTargetAppRequirements();
}

// The tree

void ElementCollection::wasAddedToParent()
{
    CorvaneElement::wasAddedToParent();
    const auto container = parent();
    ElementController *above = container ? container->currentElementController() : nullptr;
    if (elementController_ && above)
        above->addElementsFromController(*elementController_);
    elementController_.reset();
    for (const auto &modifier : modifierController_.modifierArray()) {
        modifierController_.unregisterModifier(modifier);
        registerModifier(modifier);
    }
}

void ElementCollection::hierarchyWillChange()
{
    CorvaneElement::hierarchyWillChange();
    for (const auto &child : children_)
        child->hierarchyWillChange();
}

void ElementCollection::hierarchyDidChange()
{
    CorvaneElement::hierarchyDidChange();
    for (const auto &child : children_)
        child->hierarchyDidChange();
}

void ElementCollection::elementsChangedIdentifiers(const IdentifierMap &newIdentifiers)
{
    for (const auto &child : children_)
        child->elementsChangedIdentifiers(newIdentifiers);
}

void ElementCollection::tearDown()
{
    const Elements children = children_;
    removeAllChildren();
    elementController_.reset();
    for (const auto &child : children)
        child->tearDown();
    CorvaneElement::tearDown();
}

void ElementCollection::setPasted(bool pasted)
{
    CorvaneElement::setPasted(pasted);
    for (const auto &child : children_)
        child->setPasted(pasted);
}

ElementController *ElementCollection::currentElementController() const
{
    if (container())
        return CorvaneElement::currentElementController();
    if (!elementController_)
        elementController_ = std::make_unique<ElementController>(const_cast<ElementCollection &>(*this));
    return elementController_.get();
}

void ElementCollection::didPasteElementsWithIdentifierMap(const IdentifierMap &newIdentifiers)
{
    for (const auto &modifier : availableModifiers())
        modifier->doConnectToCopiedIdentifiers(newIdentifiers);
}

void ElementCollection::registerModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    if (const auto container = parent())
        container->registerModifier(modifier);
    else
        modifierController_.registerModifier(modifier);
}

void ElementCollection::unregisterModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    if (const auto container = parent())
        container->unregisterModifier(modifier);
    else
        modifierController_.unregisterModifier(modifier);
}

void ElementCollection::modifierHierarchyWillChange()
{
    modifierController_.disconnectModifiersFromElements();
    for (const auto &child : children_)
        if (const auto collection = as<ElementCollection>(child))
            collection->modifierHierarchyWillChange();
}

/// Copies come last, since they leave blocks to their originals.
void ElementCollection::modifierHierarchyDidChange()
{
    connectModifiers(false);
    connectModifiers(true);
}

void ElementCollection::connectModifiers(bool pasted)
{
    modifierController_.connectModifiersToElements(pasted);
    for (const auto &child : children_)
        if (const auto collection = as<ElementCollection>(child))
            collection->connectModifiers(pasted);
}

std::vector<std::shared_ptr<ModifierElement>> ElementCollection::availableModifiers() const
{
    auto modifiers = modifierController_.modifierArray();
    const auto above = CorvaneElement::availableModifiers();
    modifiers.insert(modifiers.end(), above.begin(), above.end());
    std::sort(modifiers.begin(), modifiers.end(),
              [](const auto &one, const auto &other) { return one->compareNameTo(*other) < 0; });
    return modifiers;
}

// Export and texts

void ExportDependencies::merge(const ExportDependencies &others)
{
    const auto add = [](auto &mine, const auto &theirs) {
        for (const auto &each : theirs)
            if (std::find(mine.begin(), mine.end(), each) == mine.end())
                mine.push_back(each);
    };
    add(deviceTypes, others.deviceTypes);
    add(midiOutputs, others.midiOutputs);
    add(virtualDevices, others.virtualDevices);
    add(sharedValueIdentifiers, others.sharedValueIdentifiers);
}

ExportDependencies ElementCollection::exportDependencies() const
{
    ExportDependencies dependencies;
    for (const auto &child : children_)
        if (const auto collection = as<ElementCollection>(child))
            dependencies.merge(collection->exportDependencies());
    return dependencies;
}

QVariantMap ElementCollection::scratchpadRepresentation() const
{
    const ExportDependencies dependencies = exportDependencies();
    return {{"ScratchpadContent", QVariantList{dictRepresentation()}},
            {"ScratchpadTitle", title()},
            {"ScratchpadIdentifier", formatted("%llX", identifier())},
            {"DependentDeviceTypes", QVariant::fromValue(dependencies.deviceTypes)},
            {"DependentMIDIOutputs", dependencies.midiOutputs},
            {"DependentVirtualDevices", QVariant::fromValue(dependencies.virtualDevices)},
            {"DependentSharedValueIdentifiers", QVariant::fromValue(dependencies.sharedValueIdentifiers)}};
}

QStringList ElementCollection::settingsLines() const
{
    return CorvaneElement::settingsLines() << localized("Title: %@", title_);
}

#include "Programming/Tree/ElementGroup.h"

#include "Applications/ProcessInfoController.h"
#include "Applications/TargetAppController.h"
#include "Basics/Localizers.h"
#include "Platform/Log.h"
#include "Programming/Modifiers/ModifierElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/StandInItem.h"

using namespace Platform;

const NotificationName ElementGroupChangedNotification{"ElementGroupChangedNotification"};

const Setting ElementGroup::settings[] = {
    {.key = "ActivateOnlyOne", .property = {}, .field = &ElementGroup::activatesOnlyOneChild_},
    {.property = "ElementGroupProperty_ActivatesOnlyOneChild",
     .field = {&ElementGroup::activatesOnlyOneChildProperty, &ElementGroup::changeActivatesOnlyOneChildTo}},
    {.property = "ProcessInfoEnabled",
     .field = {&ElementGroup::processInfoEnabledProperty, &ElementGroup::changeProcessInfoEnabledTo}},
};

const ElementClass ElementGroup::classObject{
    "ElementGroup",
    ElementCollection::classObject,
    makeElement<ElementGroup>,
    {.type = "Group", .name = "Group", .settings = settings, .changed = &ElementGroupChangedNotification}};

ElementGroup::ElementGroup()
{
    setTitle(localized("Untitled Group"));
    const auto condition = std::make_shared<ProcessInfoController>();
    condition->setEnabled(false);
    setProcessInfoController(condition);
    observations_.observe(
        ElementCollectionCanActivateChildrenDidChangeNotification, [this](const Notification &change) {
            if (activatesOnlyOneChild_ && hasChild(as<CorvaneElement>(change.sender), false))
                updateChildrenActiveState();
        });
}

void ElementGroup::setProcessInfoController(const std::shared_ptr<ProcessInfoController> &controller)
{
    processInfoController_ = controller;
    conditionObservations_.clear();
    conditionObservations_.observe(ProcessInfoControllerRequirementsSatisfiedChanged, controller.get(),
                                   [this](const Notification &) { conditionChanged(); });
    conditionObservations_.observe(ProcessInfoControllerChangedNotification, controller.get(),
                                   [this](const Notification &) {
                                       post(ElementGroupChangedNotification, this);
                                       post(CorvaneElementInvalidatedPreviewImageNotification, this);
                                   });
}

// Documents

quint64 ElementGroup::numberOfChildrenInDictionary(const QVariantMap &dictionary)
{
    const QVariant pages = dictionary.value("Pages");
    if (pages.isValid() && !isArray(pages))
        logNotA("pageArray", "list");
    quint64 count = 0;
    for (const QVariant &each : pages.toList()) {
        const QVariantMap child = each.toMap();
        const quint64 elements = ElementPage::numberOfChildrenInDictionary(child);
        count += elements ? elements : numberOfChildrenInDictionary(child);
    }
    return count;
}

bool ElementGroup::readsKey(const QString &key) const
{
    return key == "Pages" || key == "ProcessInfo" || key == "ProcessInfoEnabled" || key == "Requirements" ||
           ElementCollection::readsKey(key);
}

bool ElementGroup::initWithDictionary(const QVariantMap &dictionary)
{
    if (!ElementCollection::initWithDictionary(dictionary))
        return false;

    const QVariant stored = dictionary.value("ProcessInfo");
    if (stored.isValid() && !isDictionary(stored))
        return logNotA("object", "dictionary");
    auto condition = std::make_shared<ProcessInfoController>();
    bool isConverted = false;
    if (!stored.isValid() || !condition->initWithDictionary(stored.toMap())) {
        const QVariant legacy = dictionary.value("Requirements");
        if (legacy.isValid() && !isDictionary(legacy))
            return logNotA("object", "dictionary");
        condition = nullptr;
        if (legacy.isValid()) {
            const auto reader = std::make_shared<TargetAppController>();
            const bool isReadable = reader->initWithDictionary(legacy.toMap());
            condition = ProcessInfoController::initWithTargetController(isReadable ? reader.get() : nullptr);
            isConverted = condition != nullptr;
        }
    }
    if (condition)
        setProcessInfoController(condition);

    if (const QVariant enabled = dictionary.value("ProcessInfoEnabled"); enabled.isValid()) {
        const auto value = boolValue(enabled);
        if (!value)
            return logNoResponse("object", "boolValue");
        processInfoController_->setEnabled(*value);
    } else if (!isConverted) {
        processInfoController_->setEnabled(processInfoController_->requirementCount() > 0);
    }
    processInfoController_->recalculateRequirementsSatisfied();
    return true;
}

QVariantMap ElementGroup::dictRepresentation() const
{
    QVariantMap dictionary = ElementCollection::dictRepresentation();
    QVariantList pages;
    for (const auto &child : children())
        pages << child->dictRepresentation();
    dictionary.insert("Pages", pages);
    dictionary.insert("ProcessInfo", processInfoController_->dictRepresentation());
    dictionary.insert("ProcessInfoEnabled", processInfoController_->enabled());
    return dictionary;
}

void ElementGroup::buildChildren(const QVariantMap &dictionary)
{
    if (const QVariant pages = dictionary.value("Pages"); isArray(pages)) {
        buildPages(pages.toList());
        updateChildrenActiveState();
    }
}

void ElementGroup::buildPages(const QVariantList &dictionaries)
{
    for (const QVariant &each : dictionaries) {
        if (!isDictionary(each))
            continue;
        const QVariantMap dictionary = each.toMap();
        if (const auto collection = collectionWithDictionary(dictionary)) {
            ElementCollection::addChild(collection);
            collection->buildChildren(dictionary);
        } else if (const auto device = virtualDeviceWithDictionary(dictionary)) {
            ElementCollection::addChild(device);
        } else {
            ElementCollection::addChild(StandInItem::itemWithDictionary(dictionary));
        }
    }
    hierarchyDidChange();
}

// Which children run

bool ElementGroup::hasTargetApplicationRequirements() const
{
    return processInfoController_->enabled() && processInfoController_->requirementCount() > 0;
}

bool ElementGroup::satisfiesTargetAppRequirements() const
{
    return debug_ || !hasTargetApplicationRequirements() || processInfoController_->requirementsSatisfied();
}

bool ElementGroup::canActivateChildren() const
{
    return ElementCollection::canActivateChildren() && satisfiesTargetAppRequirements();
}

void ElementGroup::updateChildrenActiveState()
{
    const Pass::Change change;
    if (!satisfiesTargetAppRequirements())
        disableChildren();
    else if (activatesOnlyOneChild_)
        activateOneChild();
    else
        ElementCollection::enableChildren();
}

/// Virtual devices take no turns with the pages.
void ElementGroup::activateOneChild()
{
    bool isDecided = false;
    for (const auto &child : Elements(children())) {
        const auto collection = as<ElementCollection>(child);
        if (collection && (isDecided || !collection->canActivateChildren())) {
            child->containerWasDisabled();
        } else {
            isDecided |= collection != nullptr;
            child->containerWasEnabled();
        }
    }
}

void ElementGroup::conditionChanged()
{
    post(ElementCollectionCanActivateChildrenDidChangeNotification, this);
    updateChildrenActiveState();
}

void ElementGroup::setDebug(bool debug)
{
    if (debug == debug_)
        return;
    debug_ = debug;
    conditionChanged();
}

void ElementGroup::disable()
{
    setDebug(false);
    ElementCollection::disable();
}

void ElementGroup::resetChildValues()
{
    for (const auto &child : Elements(children()))
        if (const auto collection = as<ElementCollection>(child))
            collection->resetChildValues();
}

bool ElementGroup::changeActivatesOnlyOneChildTo(const QVariant &value)
{
    const bool onlyOne = boolValue(value).value_or(false);
    if (onlyOne == activatesOnlyOneChild_)
        return false;
    activatesOnlyOneChild_ = onlyOne;
    updateChildrenActiveState();
    return true;
}

QVariant ElementGroup::processInfoEnabledProperty() const { return processInfoController_->enabled(); }

bool ElementGroup::changeProcessInfoEnabledTo(const QVariant &value)
{
    const bool enabled = boolValue(value).value_or(false);
    if (enabled == processInfoController_->enabled())
        return false;
    processInfoController_->setEnabled(enabled);
    updateChildrenActiveState();
    return true;
}

// The tree

void ElementGroup::registerModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    if (modifier && modifier->scope() == ModifierElement::Group)
        modifierController_.registerModifier(modifier);
    else if (const auto container = parent())
        container->registerModifier(modifier);
}

void ElementGroup::unregisterModifier(const std::shared_ptr<ModifierElement> &modifier)
{
    if (modifier && modifier->scope() == ModifierElement::Group)
        modifierController_.unregisterModifier(modifier);
    else if (const auto container = parent())
        container->unregisterModifier(modifier);
}

QStringList ElementGroup::settingsLines() const
{
    const size_t count = children().size();
    const KnownText text = count == 0   ? KnownText("Contents: <Empty>")
                           : count == 1 ? KnownText("Contents: 1 Item")
                                        : KnownText("Contents: %lu Items");
    return ElementCollection::settingsLines() << localized(text, count);
}

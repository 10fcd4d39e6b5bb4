#include "Programming/Modifiers/ModifierElement.h"

#include "Basics/ElementIdentifier.h"
#include "Basics/Localizers.h"
#include "Platform/TextFormat.h"
#include "Programming/Modifiers/ModifiedActionElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Page/PageController.h"
#include "Programming/Tree/ElementController.h"
#include "Programming/Tree/RootGroup.h"
#include "Programming/Wiring/ConnectionController.h"

#include <algorithm>
#include <set>

using namespace Platform;

const NotificationName ModifierElementNameChanged{"ModifierElementNameChanged"};
const NotificationName ModifierElementScopeChanged{"ModifierElementScopeChanged"};
const NotificationName ModifierElementActivationChanged{"ModifierElementActivationChanged"};
const NotificationName ModifierRequirementChanged{"ModifierRequirementChanged"};

const Setting ModifierElement::settings[] = {
    {.key = "Name",
     .field = &ModifierElement::name_,
     .required = true,
     .maximum = longestName,
     .touches = Face,
     .posts = &ModifierElementNameChanged},
    {.key = "Active When False",
     .property = {},
     .field = {&ModifierElement::storedIdentifiers<RequiredOff>,
               &ModifierElement::takeStoredIdentifiers<RequiredOff>},
     .reading = Reading::Array},
    {.key = "Active When True",
     .property = {},
     .field = {&ModifierElement::storedIdentifiers<RequiredOn>,
               &ModifierElement::takeStoredIdentifiers<RequiredOn>},
     .reading = Reading::Array},
    {.key = "Scope",
     .property = {},
     .field = &ModifierElement::scope_,
     .minimum = Limit{Global, "[object intValue] >= ModifierElement_Global"},
     .maximum = Limit{Page, "[object intValue] <= ModifierElement_Page"}},
    {.property = "Scope",
     .field = {&ModifierElement::scopeProperty, &ModifierElement::changeScopeTo},
     .reading = Reading::Int,
     .minimum = Limit{Global, "scope >= ModifierElement_Global"},
     .maximum = Limit{Page, "scope <= ModifierElement_Page"},
     .posts = &ModifierElementScopeChanged},
    {.property = "TrueArray",
     .field = {&ModifierElement::identifiersProperty<RequiredOn>,
               &ModifierElement::changeIdentifiersTo<RequiredOn>},
     .posts = &ModifierElementActivationChanged},
    {.property = "FalseArray",
     .field = {&ModifierElement::identifiersProperty<RequiredOff>,
               &ModifierElement::changeIdentifiersTo<RequiredOff>},
     .posts = &ModifierElementActivationChanged},
};

const ElementClass ModifierElement::classObject{"ModifierElement",
                                                ActionElement::classObject,
                                                makeElement<ModifierElement>,
                                                {.type = "Modifier",
                                                 .name = "Modifier",
                                                 .icon = "ElementIcon/Modifier",
                                                 .colors = BlockColors::Logic,
                                                 .inputs = {binaryPoint},
                                                 .settings = settings,
                                                 .newElement = {{"Scope", Page}}}};

ModifierElement::ModifierElement() : name_(localized("New Modifier")) {}

QString ModifierElement::description() const
{
    return formatted("%@ ModifierElement:{ %@ }", ActionElement::description(), name_);
}

void ModifierElement::updateImageBuilder(ElementImageBuilder &builder) const
{
    builder.backgroundPrimaryValue = name_;
}

// Its value

bool ModifierElement::updateOutputValue(bool)
{
    if (std::exchange(wiring_, ConnectionController::wiring) != ConnectionController::wiring)
        askAgainWhoFeedsIt();
    const InputConnection *input = connections().inputAtIndex(0);
    if (!input || !input->isFresh())
        return false;
    const auto *itsPage = static_cast<ElementPage *>(container());
    const bool isOnlyShown = itsPage && itsPage->showsKeys();
    // The press that switches its page off still counts.
    if (restedIn_ != PageController::updateGeneration() && isMode())
        return false;
    const qint32 value = input->value();
    const bool isOther = !isOnlyShown && tell(elsewhere_, value);
    return tell(here_, value) || isOther;
}

/// A block that feeds it is not gated by it, so another wire may open or close the gate.
void ModifierElement::askAgainWhoFeedsIt()
{
    for (const Requirement requirement : {RequiredOff, RequiredOn})
        for (const auto &each : std::vector(gate(requirement).elements))
            if (const auto element = each.lock(); element && element->container() == container())
                element->modifierChanged(*this);
}

/// Answers whether the blocks saw another value before. Within a pass they hear of the values 0 and 1 once
/// each.
bool ModifierElement::tell(View &view, qint32 value)
{
    if (std::exchange(view.value, value) == value)
        return false;
    const quint64 pass = PageController::updateGeneration();
    if ((value == 0 || value == 1) && std::exchange(view.lastHeard[value], pass) == pass)
        return true;
    input().useUp();
    if (value == noValue)
        return true;
    for (const Requirement requirement : {RequiredOff, RequiredOn})
        for (const auto &each : std::vector(gate(requirement).elements))
            if (const auto element = each.lock();
                element && &viewOf(*element) == &view && !hasCondition(element.get(), true))
                element->modifierChanged(*this);
    return true;
}

/// A key that has switched off its own page with the same press has chosen a mode, which stays until the page
/// is back.
bool ModifierElement::isMode() const
{
    return restedIn_ && (restedIn_ == elsewhere_.lastHeard[0] || restedIn_ == elsewhere_.lastHeard[1]);
}

std::vector<ActionElement *> ModifierElement::clientElementsOnPage() const
{
    std::vector<ActionElement *> clients = ActionElement::clientElementsOnPage();
    const auto itsPage = page();
    for (const Requirement requirement : {RequiredOn, RequiredOff})
        for (const auto &each : gate(requirement).elements)
            if (const auto element = each.lock(); element && itsPage && element->parent() == itsPage &&
                                                  element->updateOnModifierChange() &&
                                                  !hasCondition(element.get(), true))
                clients.push_back(element.get());
    return clients;
}

// The blocks that it gates

std::shared_ptr<ModifiedActionElement> ModifierElement::modifiedElement(quint64 identifier) const
{
    const ElementController *controller = currentElementController();
    return controller ? as<ModifiedActionElement>(controller->elementForIdentifier(identifier, true))
                      : nullptr;
}

void ModifierElement::connectToModifiedElements()
{
    if (!gate(RequiredOff).elements.empty() || !gate(RequiredOn).elements.empty())
        return;
    for (const Requirement requirement : {RequiredOn, RequiredOff}) {
        Gate &itsGate = gate(requirement);
        std::vector<std::shared_ptr<ModifiedActionElement>> found;
        // A copied modifier leaves those blocks to its original that were not copied with it, and already
        // require one of its name.
        std::erase_if(itsGate.identifiers, [&](quint64 identifier) {
            const auto element = modifiedElement(identifier);
            const bool isTaken = element && pasted() && !element->pasted() &&
                                 element->requiresModifierNamed(name_, requirement);
            if (element && !isTaken)
                found.push_back(element);
            return isTaken;
        });
        for (const auto &element : found) {
            element->addRequiredModifier(*this, requirement);
            itsGate.elements.push_back(element);
        }
        settleChanged(itsGate);
    }
    ++ConnectionController::wiring;
}

void ModifierElement::disconnectFromModifiedElements()
{
    for (Gate &each : gates_) {
        if (each.elements.empty())
            continue;
        each.former = std::exchange(each.elements, {});
        for (const auto &former : each.former)
            if (const auto element = former.lock())
                element->removeRequiredModifier(*this);
    }
    ++ConnectionController::wiring;
}

/// Only blocks that the user lets require something else settle. Other edits take all modifiers off and put
/// them back.
void ModifierElement::settleChanged(Gate &itsGate)
{
    const auto former = std::exchange(itsGate.former, {});
    const auto settleMissing = [](const auto &some, const auto &others) {
        const std::set<std::weak_ptr<ModifiedActionElement>, std::owner_less<>> known(others.begin(),
                                                                                      others.end());
        for (const auto &each : some)
            if (const auto element = each.lock(); element && !known.contains(each)) {
                element->requestSettlingAnew();
                post(ModifierRequirementChanged, element.get());
            }
    };
    settleMissing(former, itsGate.elements);
    settleMissing(itsGate.elements, former);
}

template <ModifierElement::Requirement requirement>
QVariant ModifierElement::identifiersProperty() const
{
    QVariantList identifiers;
    for (const quint64 identifier : gate(requirement).identifiers)
        identifiers << identifier;
    return identifiers;
}

template <ModifierElement::Requirement requirement>
bool ModifierElement::changeIdentifiersTo(const QVariant &value)
{
    std::vector<quint64> identifiers;
    for (const QVariant &each : value.toList())
        if (const auto identifier = identifierValue(each))
            identifiers.push_back(*identifier);
    if (identifiers == gate(requirement).identifiers)
        return false;
    disconnectFromModifiedElements();
    gate(requirement).identifiers = identifiers;
    connectToModifiedElements();
    return true;
}

template <ModifierElement::Requirement requirement>
QVariant ModifierElement::storedIdentifiers() const
{
    // Blocks that were deleted keep their place in the list, for undo, but not in the document.
    const ElementController *controller = currentElementController();
    QVariantList identifiers;
    for (const quint64 identifier : gate(requirement).identifiers)
        if (controller && controller->elementForIdentifier(identifier, true))
            identifiers << vxwStringWithElementIdentifier(identifier);
    return identifiers.isEmpty() ? QVariant() : identifiers;
}

template <ModifierElement::Requirement requirement>
bool ModifierElement::takeStoredIdentifiers(const QVariant &value)
{
    for (const QVariant &each : value.toList())
        if (const auto identifier = identifierValue(each))
            gate(requirement).identifiers.push_back(*identifier);
    return true;
}

void ModifierElement::doActivateIdentifier(quint64 identifier, Requirement requirement)
{
    const QVariant number = identifier;
    QVariantList on = identifiersProperty<RequiredOn>().toList();
    QVariantList off = identifiersProperty<RequiredOff>().toList();
    QVariantList &added = requirement == RequiredOn ? on : off;
    (requirement == RequiredOn ? off : on).removeAll(number);
    if (!added.contains(number))
        added << number;
    restoreProperties({{"TrueArray", on}, {"FalseArray", off}});
}

void ModifierElement::doRemoveIdentifier(quint64 identifier)
{
    QVariantList on = identifiersProperty<RequiredOn>().toList();
    QVariantList off = identifiersProperty<RequiredOff>().toList();
    on.removeAll(QVariant(identifier));
    off.removeAll(QVariant(identifier));
    restoreProperties({{"TrueArray", on}, {"FalseArray", off}});
}

bool ModifierElement::activates(const ActionElement &element, Requirement requirement) const
{
    const auto &identifiers = gate(requirement).identifiers;
    return std::find(identifiers.begin(), identifiers.end(), element.identifier()) != identifiers.end();
}

int ModifierElement::activeStateOfElements(const std::vector<std::shared_ptr<ActionElement>> &elements) const
{
    int state = 0;
    for (const auto &element : elements) {
        const auto isIn = [&](Requirement requirement) {
            const auto &gated = gate(requirement).elements;
            return std::any_of(gated.begin(), gated.end(),
                               [&](const auto &each) { return each.lock() == element; });
        };
        const bool on = isIn(RequiredOn);
        const int its = on == isIn(RequiredOff) ? 1 : on ? 2 : 4;
        state |= state & ~its ? its | 8 : its;
    }
    return state;
}

void ModifierElement::doConnectToCopiedIdentifiers(const IdentifierMap &newIdentifiers)
{
    for (const Requirement requirement : {RequiredOn, RequiredOff})
        for (const quint64 identifier : std::vector(gate(requirement).identifiers)) {
            const auto copy =
                newIdentifiers.contains(identifier) ? modifiedElement(newIdentifiers[identifier]) : nullptr;
            if (copy && !copy->requiresModifierNamed(name_, requirement))
                doActivateIdentifier(copy->identifier(), requirement);
        }
}

int ModifierElement::compareNameTo(const ModifierElement &other) const
{
    if (const int order = name_.compare(other.name_, Qt::CaseInsensitive))
        return order;
    return identifier() == other.identifier() ? 0 : identifier() < other.identifier() ? -1 : 1;
}

// Its place in the tree

bool ModifierElement::changeScopeTo(const QVariant &value)
{
    const qint32 scope = intValue(value).value_or(scope_);
    if (scope == scope_)
        return false;
    const auto container = parent();
    if (container)
        container->unregisterModifier(shared(this));
    scope_ = scope;
    if (container)
        container->registerModifier(shared(this));
    return true;
}

void ModifierElement::containerWasEnabled()
{
    ActionElement::containerWasEnabled();
    if (!isEnabled())
        return;
    restedIn_ = 0;
    if (const InputConnection *input = connections().inputAtIndex(0);
        input && (input->value() != here_.value || input->value() != elsewhere_.value))
        requestSettlingAnew(); // a mode has ended, or what was only shown counts now
}

void ModifierElement::hierarchyWillChange()
{
    ActionElement::hierarchyWillChange();
    if (const auto container = parent())
        container->unregisterModifier(shared(this));
}

void ModifierElement::hierarchyDidChange()
{
    ActionElement::hierarchyDidChange();
    if (const auto container = parent(); container && rootGroup())
        container->registerModifier(shared(this));
    else
        std::ranges::for_each(gates_, settleChanged);
}

void ModifierElement::elementsChangedIdentifiers(const IdentifierMap &newIdentifiers)
{
    for (Gate &each : gates_)
        for (quint64 &identifier : each.identifiers)
            identifier = newIdentifiers.value(identifier, identifier);
}

QStringList ModifierElement::settingsLines() const
{
    static constexpr KnownText scopes[] = {"Visibility: All Pages", "Visibility: Pages In This Group",
                                           "Visibility: This Page"};
    return ActionElement::settingsLines() << localized("Name: %@", name_) << localized(scopes[scope_]);
}

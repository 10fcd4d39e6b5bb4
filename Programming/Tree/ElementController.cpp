#include "Programming/Tree/ElementController.h"

#include "Basics/ElementIdentifier.h"
#include "Platform/Log.h"
#include "Platform/PropertyLists/Values.h"
#include "Programming/Page/ActionElement.h"
#include "Programming/Tree/ElementCollection.h"

#include <algorithm>

using namespace Platform;

const NotificationName ElementControllerDidRegisterElementNotification{
    "ElementControllerDidRegisterElementNotification"};
const NotificationName ElementControllerDidUnregisterElementNotification{
    "ElementControllerDidUnregisterElementNotification"};

void ElementController::announce(const NotificationName &name, CorvaneElement &element)
{
    if (inhibitRegistrationNotifications_ || element.isKindOf(ActionElement::classObject))
        return;
    post(name, this,
         {{ElementControllerIdentifierKey, element.identifier()},
          {ElementControllerElementKey, QVariant::fromValue(shared(&element))}});
}

void ElementController::registerElement(CorvaneElement &element)
{
    auto &place = elements_[element.identifier()];
    if (const auto present = place.lock()) {
        if (present.get() != &element)
            logFailed("object == ((void *)0)", vxwStringWithElementIdentifier(element.identifier()));
        return;
    }
    place = shared(&element);
    announce(ElementControllerDidRegisterElementNotification, element);
}

void ElementController::unregisterElement(CorvaneElement &element)
{
    elements_.remove(element.identifier());
    announce(ElementControllerDidUnregisterElementNotification, element);
}

void ElementController::addElementsFromController(ElementController &other)
{
    for (const auto &entry : std::exchange(other.elements_, {}))
        if (const auto element = entry.lock())
            registerElement(*element);
}

std::shared_ptr<CorvaneElement> ElementController::elementForIdentifier(quint64 identifier,
                                                                        bool canFail) const
{
    if (!identifier)
        return nullptr;
    auto element = elements_.value(identifier).lock();
    if (!element && !canFail)
        logLine(formatted("failed to find element:%@", vxwStringWithElementIdentifier(identifier)));
    return element;
}

QVariantList
ElementController::identifierNumbersForElements(const std::vector<std::shared_ptr<Platform::Object>> &objects)
{
    QVariantList identifiers;
    for (const auto &object : objects) {
        const auto element = as<CorvaneElement>(object);
        identifiers << (element ? element->identifier() : quint64(0));
    }
    return identifiers;
}

IdentifierMap ElementController::resetElementIdentifiers(bool inFuture, const ElementController *joined)
{
    const auto keepsIdentifier = [&](const CorvaneElement &element) {
        return joined && element.identifier() && !joined->elementForIdentifier(element.identifier(), true);
    };
    std::vector<std::shared_ptr<CorvaneElement>> elements;
    for (const auto &entry : elements_)
        if (auto element = entry.lock(); element && !keepsIdentifier(*element))
            elements.push_back(std::move(element));
    std::sort(elements.begin(), elements.end(),
              [](const auto &one, const auto &other) { return one->identifier() < other->identifier(); });

    inhibitRegistrationNotifications_ = true;
    IdentifierMap newIdentifiers;
    for (const auto &element : elements) {
        const quint64 oldIdentifier = element->identifier();
        unregisterElement(*element);
        element->generateIdentifier(inFuture);
        registerElement(*element);
        newIdentifiers.insert(oldIdentifier, element->identifier());
    }
    inhibitRegistrationNotifications_ = false;
    owner_.elementsChangedIdentifiers(newIdentifiers);
    return newIdentifiers;
}

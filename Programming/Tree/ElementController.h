#pragma once

#include "Programming/Tree/CorvaneElement.h"

/// Posted for all elements but building blocks.
extern const Platform::NotificationName ElementControllerDidRegisterElementNotification;
extern const Platform::NotificationName ElementControllerDidUnregisterElementNotification;
inline const QString ElementControllerIdentifierKey = "ElementControllerIdentifierKey";
inline const QString ElementControllerElementKey = "ElementControllerElementKey";

/// Finds the elements of one tree by their identifiers. It owns none of them.
class ElementController : public Platform::Object
{
public:
    explicit ElementController(ElementCollection &owner) : owner_(owner) {}

    void registerElement(CorvaneElement &element);
    void unregisterElement(CorvaneElement &element);
    /// Takes over the elements of a tree that joined this one; the other registry is empty then.
    void addElementsFromController(ElementController &other);

    std::shared_ptr<CorvaneElement> elementForIdentifier(quint64 identifier, bool canFail) const;

    /// In the order of the objects; 0 for one that is no element.
    static QVariantList
    identifierNumbersForElements(const std::vector<std::shared_ptr<Platform::Object>> &objects);

    /// Gives every element a new identifier, in the order of the old ones, and tells the tree. With the
    /// registry that the tree is to join, only those whose identifiers are taken there get one.
    IdentifierMap resetElementIdentifiers(bool inFuture, const ElementController *joined = nullptr);

private:
    void announce(const Platform::NotificationName &name, CorvaneElement &element);

    ElementCollection &owner_;
    QHash<quint64, std::weak_ptr<CorvaneElement>> elements_;
    bool inhibitRegistrationNotifications_ = false;
};

#include "Programming/SharedValues/SharedValueController.h"

#include "Basics/ElementIdentifier.h"
#include "Platform/Log.h"

#include <QCollator>

#include <algorithm>

using namespace Platform;

const NotificationName SharedValueControllerValuesDidChangeNotification{
    "SharedValueControllerValuesDidChangeNotification"};
const NotificationName SharedValueControllerIdentifiersDidResetNotification{
    "SharedValueControllerIdentifiersDidResetNotification"};

const Setting SharedValueController::settings[] = {
    {.property = "SharedValues",
     .field = {&SharedValueController::sharedValuesProperty, &SharedValueController::changeSharedValuesTo},
     .posts = &SharedValueControllerValuesDidChangeNotification},
};

const HolderClass SharedValueController::classObject{"SharedValueController", &PropertyHolder::classObject,
                                                     nullptr, settings};

SharedValueController::SharedValueController()
{
    observations_.observe(SharedValueNameDidChangeNotification, [this](const Notification &) {
        sortedIdentifiers_.reset();
        post(SharedValueControllerValuesDidChangeNotification, this);
    });
}

bool SharedValueController::initWithDictionary(const QVariantMap &dictionary)
{
    const QVariant definitions = dictionary.value("ValueDefinitions");
    if (definitions.isValid() && !isArray(definitions))
        return logNotA("object", "list");
    for (const QVariant &definition : definitions.toList()) {
        if (!isDictionary(definition))
            return logNotA("dictionaryRepresentation", "dictionary");
        if (const auto value = std::make_shared<SharedValue>(); value->initWithDictionary(definition.toMap()))
            sharedValues_.push_back(value);
    }
    return true;
}

QVariantMap
SharedValueController::dictionaryRepresentation(const std::optional<std::set<quint64>> &identifiers) const
{
    QVariantList definitions;
    for (const auto &value : sharedValues_)
        if (value->observationCount() && (!identifiers || identifiers->contains(value->identifier())))
            definitions << value->dictRepresentation();
    QVariantMap dictionary{{"Type", elementPlistType}};
    if (!definitions.isEmpty())
        dictionary.insert("ValueDefinitions", definitions);
    return dictionary;
}

void SharedValueController::importSharedValues(const QVariantMap &dictionary)
{
    for (const QVariant &definition : dictionary.value("ValueDefinitions").toList()) {
        if (!isDictionary(definition)) {
            logNotA("dictionary", "dictionary");
            return;
        }
        const auto value = std::make_shared<SharedValue>();
        if (!value->initWithDictionary(definition.toMap()) || sharedValueWithIdentifier(value->identifier()))
            return;
        sharedValues_.push_back(value);
        sortedIdentifiers_.reset();
    }
}

void SharedValueController::resetSharedValueIdentifiers()
{
    QVariantMap newIdentifiers;
    for (const auto &value : sharedValues_) {
        const quint64 oldIdentifier = value->resetIdentifier();
        newIdentifiers.insert(vxwStringWithElementIdentifier(oldIdentifier), value->identifier());
    }
    sortedIdentifiers_.reset();
    post(SharedValueControllerIdentifiersDidResetNotification, this, newIdentifiers);
}

std::shared_ptr<SharedValue> SharedValueController::sharedValueWithIdentifier(quint64 identifier) const
{
    for (const auto &value : sharedValues_)
        if (value->identifier() == identifier)
            return value;
    return nullptr;
}

QString SharedValueController::nameForIdentifier(quint64 identifier) const
{
    const auto value = sharedValueWithIdentifier(identifier);
    return value ? value->name() : QString();
}

const std::vector<quint64> &SharedValueController::sortedIdentifiers() const
{
    if (!sortedIdentifiers_) {
        QCollator collator{QLocale::English}; // that of the C locale does not look at numbers
        collator.setCaseSensitivity(Qt::CaseInsensitive);
        collator.setNumericMode(true);
        Values sorted = sharedValues_;
        std::sort(sorted.begin(), sorted.end(), [&](const auto &one, const auto &other) {
            const int order = collator.compare(one->name(), other->name());
            return order ? order < 0 : one->identifier() < other->identifier();
        });
        sortedIdentifiers_.emplace();
        for (const auto &value : sorted)
            sortedIdentifiers_->push_back(value->identifier());
    }
    return *sortedIdentifiers_;
}

SharedValue::Observation SharedValueController::addValueChangeObserver(quint64 identifier,
                                                                       SharedValue::Handler handler)
{
    const auto value = sharedValueWithIdentifier(identifier);
    return value ? value->addObservation(std::move(handler)) : nullptr;
}

size_t SharedValueController::valueChangeObserverCount(quint64 identifier) const
{
    const auto value = sharedValueWithIdentifier(identifier);
    return value ? value->observationCount() : 0;
}

void SharedValueController::setElementValue(qint32 newValue, quint64 identifier, const void *context)
{
    for (const auto &value : Values(sharedValues_))
        if (value->identifier() == identifier)
            value->setElementValue(newValue, context);
}

bool SharedValueController::changeSharedValuesTo(const QVariant &value)
{
    const auto newValues = value.value<Values>();
    if (newValues == sharedValues_)
        return false;
    sharedValues_ = newValues;
    sortedIdentifiers_.reset();
    return true;
}

quint64 SharedValueController::doAddValueWithName(const QString &name)
{
    const auto value = std::make_shared<SharedValue>();
    value->setName(name);
    Values newValues = sharedValues_;
    newValues.push_back(value);
    doChange("SharedValues", QVariant::fromValue(newValues));
    return value->identifier();
}

void SharedValueController::doRemoveValueWithIdentifier(quint64 identifier)
{
    Values newValues = sharedValues_;
    std::erase(newValues, sharedValueWithIdentifier(identifier));
    doChange("SharedValues", QVariant::fromValue(newValues));
}

void SharedValueController::doSetName(const QString &name, quint64 identifier)
{
    if (name.isEmpty()) {
        logFailed("name.length");
        return;
    }
    for (const auto &value : Values(sharedValues_))
        if (value->identifier() == identifier)
            value->doChangeNameTo(name);
}

void SharedValueController::doAddSharedValuesFromController(const SharedValueController &other)
{
    if (other.sharedValues_.empty())
        return;
    Values newValues = sharedValues_;
    newValues.insert(newValues.end(), other.sharedValues_.begin(), other.sharedValues_.end());
    doChange("SharedValues", QVariant::fromValue(newValues));
}

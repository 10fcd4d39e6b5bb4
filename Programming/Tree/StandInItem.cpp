#include "Programming/Tree/StandInItem.h"

#include "Programming/SharedValues/SharedValueController.h"

using namespace Platform;

const ElementClass StandInItem::classObject{"StandInItem", CorvaneElement::classObject, nullptr, {}};

std::shared_ptr<StandInItem> StandInItem::itemWithDictionary(const QVariantMap &dictionary)
{
    const QString type = dictionary.value("Type").toString();
    if ((type.isEmpty() && !isString(dictionary.value("Class"))) ||
        type == SharedValueController::elementPlistType)
        return nullptr;
    auto item = std::make_shared<StandInItem>();
    return item->initWithDictionary(dictionary) ? item : nullptr;
}

bool StandInItem::initWithDictionary(const QVariantMap &dictionary)
{
    dictionary_ = dictionary;
    return CorvaneElement::initWithDictionary(dictionary);
}

QVariantMap StandInItem::dictRepresentation() const
{
    QVariantMap known = CorvaneElement::dictRepresentation();
    known.remove("Type");
    QVariantMap dictionary = dictionary_;
    dictionary.insert(known);
    return dictionary;
}

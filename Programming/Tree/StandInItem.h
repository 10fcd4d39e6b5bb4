#pragma once

#include "Programming/Tree/CorvaneElement.h"

/// Keeps the place of something in a group that this program has no class for. It does nothing, and is
/// written back as it was.
class StandInItem : public CorvaneElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// Null for dictionaries that describe no element.
    static std::shared_ptr<StandInItem> itemWithDictionary(const QVariantMap &dictionary);

    bool initWithDictionary(const QVariantMap &dictionary) override;
    QVariantMap dictRepresentation() const override;
    QString title() const override { return dictionary_.value("Title").toString(); }

private:
    QVariantMap dictionary_;
};

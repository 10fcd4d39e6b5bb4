#pragma once

#include "Programming/ActionElement.h"
#include "Programming/SharedValue.h"

class ElementPage;

/// Keeps the place of a block whose class this program does not have: its settings, points and wires. It does
/// nothing, and is written back as it was.
class StandInElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// Whether documents hold blocks of that type.
    static bool isTypeOfBlocks(const QString &type);
    /// Gives every stand-in of the page the points that the wires speak of. They take the types of those that
    /// they are wired to.
    static void makePointsForWires(ElementPage &page, const QVariantMap &wires);

    bool initWithDictionary(const QVariantMap &dictionary) override;
    QVariantMap dictRepresentation() const override;
    QString elementUserVisibleType() const override { return dictionary_.value("Type").toString(); }
    void hierarchyDidChange() override;
    bool updateOutputValue(bool, bool) override { return false; }

    std::span<const ConnectionRow> inputRows() const override { return inputRows_; }
    std::span<const ConnectionRow> outputRows() const override { return outputRows_; }

private:
    QVariantMap dictionary_;
    std::vector<ConnectionRow> inputRows_;
    std::vector<ConnectionRow> outputRows_;
    std::vector<SharedValue::Observation> sharedValues_;
};

/// Keeps the place of a page or device in a group in the same way.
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

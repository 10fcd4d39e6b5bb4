#pragma once

#include "Programming/Page/ActionElement.h"
#include "Programming/SharedValues/SharedValueController.h"

extern const Platform::NotificationName BooleanGroupDidChangeValueIdentifiersNotification;

/// A radio button: its input turns it ON, and it turns OFF when another block of one of its groups turns ON.
/// A group is a shared value. Its properties "CommonIdentifiers" and "UnionIdentifiers" are ascending lists
/// of the groups that all, and that any, of the selected blocks are in.
class BooleanGroupElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    using Identifiers = std::set<quint64>;

    BooleanGroupElement();

    const Identifiers &valueIdentifiers() const { return valueIdentifiers_; }
    void doAddIdentifiers(const Identifiers &identifiers);
    void doRemoveIdentifiers(const Identifiers &identifiers);

    bool updateOutputValue(bool actionsEnabled) override;
    void determineInitialValue() override { setOutput(input().value(), false); }
    bool isSource() const override { return !valueIdentifiers_.empty(); } ///< the others switch it, too
    bool commonPropertiesWithDictionary(QVariantMap &properties) const override;
    QStringList settingsLines() const override;
    void addExportDependencies(ExportDependencies &dependencies) const override;
    void hierarchyDidChange() override;
    void tearDown() override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    QVariant identifiersProperty() const;
    bool changeValueIdentifiersTo(const QVariant &value);
    void registerObservations();
    void otherMemberTurnedOn();
    void sharedValueIdentifiersDidReset(const QVariantMap &newIdentifiers);
    /// Null outside a programming.
    SharedValueController *sharedValues() const;
    QStringList groupNames() const;

    Identifiers valueIdentifiers_;
    bool inputLocksOutput_ = false;
    bool isToTurnOff_ = false;
    std::vector<SharedValue::Observation> observationReferences_;
};

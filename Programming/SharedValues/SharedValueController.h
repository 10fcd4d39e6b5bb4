#pragma once

#include "Programming/SharedValues/SharedValue.h"

#include <optional>
#include <set>

extern const Platform::NotificationName SharedValueControllerValuesDidChangeNotification;
/// The info holds, for the decimal text of every old identifier, the new one.
extern const Platform::NotificationName SharedValueControllerIdentifiersDidResetNotification;

/// The shared values of one programming.
class SharedValueController : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    using Values = std::vector<std::shared_ptr<SharedValue>>;

    /// The "Type" of its dictionary in documents.
    static constexpr char elementPlistType[] = "SharedValueType";

    SharedValueController();

    bool initWithDictionary(const QVariantMap &dictionary) override;
    /// Only values that something observes are written; with a set, only those in it.
    QVariantMap dictionaryRepresentation(const std::optional<std::set<quint64>> &identifiers = {}) const;
    /// Adds the values of an import, up to the first that can't be read or is there already.
    void importSharedValues(const QVariantMap &dictionary);
    void resetSharedValueIdentifiers();

    const Values &sharedValues() const { return sharedValues_; }
    std::shared_ptr<SharedValue> sharedValueWithIdentifier(quint64 identifier) const;
    QString nameForIdentifier(quint64 identifier) const;
    /// By name, as users sort, with numbers in names by their value.
    const std::vector<quint64> &sortedIdentifiers() const;

    [[nodiscard]] SharedValue::Observation addValueChangeObserver(quint64 identifier,
                                                                  SharedValue::Handler handler);
    size_t valueChangeObserverCount(quint64 identifier) const;
    void setElementValue(qint32 value, quint64 identifier, const void *context);

    quint64 doAddValueWithName(const QString &name);
    void doRemoveValueWithIdentifier(quint64 identifier);
    void doSetName(const QString &name, quint64 identifier);
    void doAddSharedValuesFromController(const SharedValueController &other);

private:
    static const Setting settings[];
    QVariant sharedValuesProperty() const { return QVariant::fromValue(sharedValues_); }
    bool changeSharedValuesTo(const QVariant &value);

    Values sharedValues_;
    mutable std::optional<std::vector<quint64>> sortedIdentifiers_;
    Platform::Observations observations_;
};

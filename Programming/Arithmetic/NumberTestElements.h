#pragma once

#include "Programming/Arithmetic/IntValueSet.h"
#include "Programming/Page/ActionElement.h"

/// Base of the blocks that are ON for some numbers and OFF for the others.
class NumberTestElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// The last number that arrived; 0 after a change of its wire.
    qint32 inputValue() const { return inputValue_; }

    bool needsFreshInput() const override { return true; }
    void connectionsUpdated() override;
    /// The range of the input is that which holds those of all the blocks.
    bool commonPropertiesWithDictionary(QVariantMap &properties) const override;
    void addPropertiesToDictionary(QVariantMap &properties) const override;

protected:
    /// What differs between the kinds as to their input.
    struct InputDescription {
        const char *minimumProperty;
        const char *maximumProperty;
        ValueRange unwired;
    };
    explicit NumberTestElement(const InputDescription &description) : description_(description) {}

    template <class Test>
    bool evaluate(bool actionsEnabled, const Test &test);
    ValueRange inputRange() const { return sourceRange(input(), description_.unwired); }
    QString reportLine() const;

private:
    static const Setting settings[];
    const InputDescription &description_;
    bool reportAll_ = false;
    qint32 inputValue_ = 0;
};

/// ON for the numbers of a set. Its properties "Value Set" and "CommonValueSet" are `IntValueSet`s: the
/// numbers that all, and that any, of the selected blocks have.
class ValueSelectorElement : public NumberTestElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    ValueSelectorElement();

    const IntValueSet &valueSet() const { return valueSet_; }
    void doAddIndex(qint32 value) { doAddIndexArray({value}); }
    void doRemoveIndex(qint32 value) { doRemoveIndexArray({value}); }
    void doAddIndexArray(const std::vector<qint32> &values);
    void doRemoveIndexArray(const std::vector<qint32> &values);

    bool updateOutputValue(bool actionsEnabled) override;
    bool commonPropertiesWithDictionary(QVariantMap &properties) const override;
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    static const InputDescription inputDescription;
    QVariant storedValueSet() const { return valueSet_.dictRepresentation(); }
    bool takeStoredValueSet(const QVariant &value);
    QVariant valueSetProperty() const { return QVariant::fromValue(valueSet_); }
    bool changeValueSetTo(const QVariant &value);

    IntValueSet valueSet_;
};

/// ON from its lower limit up to its upper one. With the limits the other way round it is OFF between them.
class AxisLimitElement : public NumberTestElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    AxisLimitElement();

    bool updateOutputValue(bool actionsEnabled) override;
    void connectionsUpdated() override;
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    static const InputDescription inputDescription;
    qint32 lowerLimit_ = 0;
    qint32 upperLimit_ = 0;
};

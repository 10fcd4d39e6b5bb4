#pragma once

#include "Programming/Page/ActionElement.h"

/// The rows of one to five inputs that are all alike.
template <ConnectionType type>
std::span<const ConnectionRow> evenlySpacedInputs(size_t count)
{
    static constexpr ConnectionRow one[] = {{type, 90}};
    static constexpr ConnectionRow two[] = {{type, 52}, {type, 128}};
    static constexpr ConnectionRow three[] = {{type, 45}, {type, 90}, {type, 135}};
    static constexpr ConnectionRow four[] = {{type, 33}, {type, 71}, {type, 109}, {type, 147}};
    static constexpr ConnectionRow five[] = {{type, 28}, {type, 59}, {type, 90}, {type, 121}, {type, 152}};
    static constexpr std::span<const ConnectionRow> rows[] = {one, two, three, four, five};
    return rows[count - 1];
}

/// Before a block is left with so many inputs: moves its wires to those, as an undoable edit.
void doCloseUpInputWires(ActionElement &element, size_t count);

/// Base of AND, OR, XOR and NOT: some binary inputs, and one output that follows from them.
class LogicElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    quint64 inputCount() const { return inputCount_; }

    std::span<const ConnectionRow> inputRows() const override;
    bool needsFreshInput() const override { return true; }
    /// With fewer inputs, the wires that stay move to the first ones.
    bool doChange(const QString &property, const QVariant &value) override;

protected:
    explicit LogicElement(quint64 inputCount) : inputCount_(inputCount) {}

    /// Gives the output the result. Answers whether it was another.
    bool setResult(qint32 result, bool actionsEnabled)
    {
        return result != output().value() && setOutput(result, actionsEnabled);
    }

private:
    static const Setting settings[];
    quint64 inputCount_;
};

/// AND, OR and XOR. Inputs that are not connected don't count, and one without a value leaves the result
/// without one.
class LogicGateElement : public LogicElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool updateOutputValue(bool actionsEnabled) override;
    QStringList settingsLines() const override;

protected:
    LogicGateElement() : LogicElement(2) {}
    /// The result for so many inputs that are 0 and 1.
    virtual bool result(int zeros, int ones) const = 0;
};

class LogicANDElement : public LogicGateElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

protected:
    bool result(int zeros, int) const override { return zeros == 0; }
};

class LogicORElement : public LogicGateElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

protected:
    bool result(int, int ones) const override { return ones > 0; }
};

/// ON when exactly one input is.
class LogicXORElement : public LogicGateElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

protected:
    bool result(int, int ones) const override { return ones == 1; }
};

class LogicNOTElement : public LogicElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    LogicNOTElement() : LogicElement(1) {}
    std::span<const ConnectionRow> inputRows() const override { return {&binaryPoint, 1}; }
    bool doChange(const QString &property, const QVariant &value) override;
    bool updateOutputValue(bool actionsEnabled) override;
};

#pragma once

#include "Programming/Page/ActionElement.h"

inline constexpr ConnectionRow resetPoint{
    .x = 152,
    .label = "RESET",
    .typeToolTip = "RESET Connection",
    .usageToolTip = "When this connection is ON, the output will be set to the reset value"};

/// Base of the blocks that remember an ON/OFF value and can have an input that resets it.
class ResettableElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    void determineInitialValue() override;

protected:
    /// Gives the output the value, or the initial one while "RESET" is ON. Answers whether it had another.
    bool setState(qint32 value, bool actionsEnabled);

    QStringList linesWith(KnownText initialValue) const;

    qint32 initialValue_ = 0;
    bool hasResetInput_ = false;

private:
    static const Setting settings[];
};

/// Flips its output each time its input turns ON.
class ToggleElement : public ResettableElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    std::span<const ConnectionRow> inputRows() const override;
    bool updateOutputValue(bool actionsEnabled) override;
    QStringList settingsLines() const override { return linesWith("Initial/Reset Value: %@"); }

private:
    static const Setting settings[];
    bool takeResetValue(const QVariant &value);
};

/// One input turns its output ON, another turns it OFF.
class BooleanLatchElement : public ResettableElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    std::span<const ConnectionRow> inputRows() const override;
    bool updateOutputValue(bool actionsEnabled) override;
    QStringList settingsLines() const override { return linesWith("Initial Value: %@"); }
};

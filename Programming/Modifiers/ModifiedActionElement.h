#pragma once

#include "Programming/Modifiers/ModifierElement.h"

/// Base of the blocks that can require modifiers. While those are not as required, the block does not pass
/// its own value on: it keeps its output, or gives a fixed value.
///
/// Subclasses compute their output through `gatedValue`, and answer `modifierChanged` by asking for an
/// evaluation.
class ModifiedActionElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    bool modifiersSatisfied() const { return modifiersSatisfied_; }
    bool updateOnModifierChange() const { return updateOnModifierChange_; }
    bool useIncorrectModifierValue() const { return useIncorrectModifierValue_; }
    qint32 incorrectModifierValue() const { return incorrectModifierValue_; }

    /// What the block gives instead of its own value; nothing when it keeps its output.
    std::optional<qint32> gatedValue(qint32 ownValue) const;

    /// A modifier acted. Answers whether the requirements are met now and were not, or the other way round.
    virtual bool modifierChanged(ModifierElement &modifier);
    void addRequiredModifier(ModifierElement &modifier, ModifierElement::Requirement requirement);
    void removeRequiredModifier(ModifierElement &modifier);
    bool requiresModifierNamed(const QString &name, ModifierElement::Requirement requirement) const;
    /// Answers whether `modifiersSatisfied` changed.
    bool evaluateModifiers();
    std::vector<std::shared_ptr<ModifierElement>>
    requiredModifiers(ModifierElement::Requirement requirement) const;
    bool hasRequiredModifiers() const { return !required_[0].empty() || !required_[1].empty(); }
    std::vector<std::shared_ptr<ModifierElement>> availableModifiers() const override;

    /// Whether a light on the block shows if its modifiers are as required.
    virtual bool drawsModifierStatus() const { return true; }
    virtual bool canSetModifierRequirements() const { return true; }
    virtual bool canSetIncorrectModifierValue() const { return true; }
    virtual bool canSetUpdateOnModifierChange() const { return true; }

    void willBeAddedToParent(ElementCollection *newParent) override;
    void wasAddedToParent() override;
    void determineInitialValue() override { evaluateModifiers(); }
    QStringList settingsLines() const override;

protected:
    void settingChanged(const Setting &setting) override;

    bool useIncorrectModifierValue_ = false;

private:
    static const Setting settings[];
    void redrawStatus() const;
    QVariant canSetIncorrectModifierValueProperty() const { return canSetIncorrectModifierValue(); }
    QVariant canSetUpdateOnModifierChangeProperty() const { return canSetUpdateOnModifierChange(); }

    std::vector<std::weak_ptr<ModifierElement>> required_[2];
    qint32 incorrectModifierValue_ = 0;
    bool updateOnModifierChange_ = true;
    bool modifiersSatisfied_ = false;
};

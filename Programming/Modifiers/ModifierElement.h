#pragma once

#include "Programming/Page/ActionElement.h"

class ModifiedActionElement;

extern const Platform::NotificationName ModifierElementNameChanged;
extern const Platform::NotificationName ModifierElementScopeChanged;
extern const Platform::NotificationName ModifierElementActivationChanged;
/// Posted by a block that requires the modifier anew, or in another way, or no more.
extern const Platform::NotificationName ModifierRequirementChanged;

/// A named switch that other blocks can require to be ON or OFF. It keeps the identifiers of those blocks,
/// and binds itself to them while the tree stands still.
class ModifierElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// Where blocks are offered the modifier.
    enum Scope { Global = 0, Group = 1, Page = 2 };

    ModifierElement();
    QString description() const override;

    QString name() const { return name_; }
    Scope scope() const { return Scope(scope_); }
    qint32 value() const { return elsewhere_.value; }
    /// What the block sees of it. When the editor shows a page that is off, its keys switch the modifier for
    /// the blocks there alone.
    qint32 valueFor(const ActionElement &block) const { return viewOf(block).value; }

    void connectToModifiedElements();
    void disconnectFromModifiedElements();

    // How it gates a block
    enum Requirement { RequiredOn, RequiredOff };
    void doActivateIdentifier(quint64 identifier, Requirement requirement);
    void doRemoveIdentifier(quint64 identifier);
    bool activates(const ActionElement &element, Requirement requirement) const;
    /// 1: some are not gated, 2: some require it ON, 4: some OFF, 8: they differ.
    int activeStateOfElements(const std::vector<std::shared_ptr<ActionElement>> &elements) const;
    /// Gates the copies of the blocks that it gates.
    void doConnectToCopiedIdentifiers(const IdentifierMap &newIdentifiers);

    /// By name in any letter case, then by identifier; below, at or above 0.
    int compareNameTo(const ModifierElement &other) const;

    bool updateOutputValue(bool actionsEnabled) override;
    std::vector<ActionElement *> clientElementsOnPage() const override;

    void containerWasEnabled() override;
    void hierarchyWillChange() override;
    void hierarchyDidChange() override;
    void elementsChangedIdentifiers(const IdentifierMap &newIdentifiers) override;
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];

    /// The blocks that require the modifier in one way.
    struct Gate {
        std::vector<quint64> identifiers;
        std::vector<std::weak_ptr<ModifiedActionElement>> elements; ///< those that were found
        std::vector<std::weak_ptr<ModifiedActionElement>> former;   ///< while it is taken off them
    };
    static void settleChanged(Gate &itsGate);
    Gate &gate(Requirement requirement) { return gates_[requirement]; }
    const Gate &gate(Requirement requirement) const { return gates_[requirement]; }
    template <Requirement requirement>
    QVariant identifiersProperty() const;
    template <Requirement requirement>
    bool changeIdentifiersTo(const QVariant &value);
    template <Requirement requirement>
    QVariant storedIdentifiers() const;
    template <Requirement requirement>
    bool takeStoredIdentifiers(const QVariant &value);

    /// What blocks see of it.
    struct View {
        qint32 value = 0;
        quint64 lastHeard[2] = {0, 0}; ///< the passes that last told them of the values 0 and 1
    };
    const View &viewOf(const ActionElement &block) const
    {
        return block.container() == container() ? here_ : elsewhere_;
    }
    bool tell(View &view, qint32 value);
    void askAgainWhoFeedsIt();
    bool isMode() const;
    QVariant scopeProperty() const { return scope_; }
    bool changeScopeTo(const QVariant &value);
    std::shared_ptr<ModifiedActionElement> modifiedElement(quint64 identifier) const;

    QString name_;
    qint32 scope_ = Global;
    Gate gates_[2];
    View here_;          ///< on its page
    View elsewhere_;     ///< on all others
    quint64 wiring_ = 0; ///< when the blocks on its page were last asked whether they feed it
};

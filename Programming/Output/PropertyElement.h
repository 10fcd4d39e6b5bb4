#pragma once

#include "Programming/Page/ActionElement.h"

/// Enables or disables a group, a page, a driver configuration or a virtual device, as the user's own switch
/// for it does, but outside of undo.
///
/// What a control that is down has switched is a thing held, like a key: the block does its OFF action when
/// it lets go. If it still stands ON when its page and the device are back, it does its ON action again.
///
/// At a start and after an edit no event tells of the applications and devices that are there already. The
/// block does its actions for them all the same, so that a layer is on while an application runs.
class PropertyElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    enum Action { NoAction, Enable, Disable, Toggle };

    PropertyElement();
    /// What a block is made from that toggles the item.
    static QVariantMap defaultDictionaryWithCollection(const CorvaneElement &collection);

    /// Null when it has none, or when that is missing.
    std::shared_ptr<CorvaneElement> targetCollection() const;

    bool updateOutputValue(bool actionsEnabled) override;
    void performAction() override;
    void letGo() override;
    void containerWasEnabled() override;
    void containerWasDisabled() override;
    void hierarchyDidChange() override;
    void elementsChangedIdentifiers(const IdentifierMap &newIdentifiers) override;
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;
    /// What no OFF action has ended.
    void passOverAction() override { letGo(); }
    void settingChanged(const Setting &setting) override;

private:
    static const Setting settings[];
    Action action(bool isOn) const;
    template <bool isOn>
    QVariant actionProperty() const
    {
        return int(action(isOn));
    }
    template <bool isOn>
    bool changeActionTo(const QVariant &value);
    std::shared_ptr<CorvaneElement> targetToEnd(const std::shared_ptr<CorvaneElement> &held) const;
    QVariant storedTarget() const;
    bool takeTarget(const QVariant &identifier);
    QVariant targetName() const;
    bool changeLastNameTo(const QVariant &name);
    QVariant hasMissingTarget() const { return target_ && !targetCollection(); }
    void itemChanged(const CorvaneElement *item);
    void perform(Action wanted, CorvaneElement *target);
    bool wasPageSwitchedOff() const;
    bool isHeldNow() const;
    void actAfterTurn();
    bool isToHoldAgain() const;
    bool isSwitch() const;
    void noteChange(bool hasActed);
    bool isToActByItself() const;
    bool isOnForWhatIsThere() const;
    void follow();
    void takeBack();

    QString onWord_ = "None"; ///< as documents hold it. One that we don't know does nothing, and is kept.
    QString offWord_ = "None";
    quint64 target_ = 0;
    QString lastName_;
    std::weak_ptr<CorvaneElement> held_; ///< what the ON action has switched, until the OFF action
    bool isHeldByControl_ = false;       ///< by one that was down then
    bool hasLetGo_ = false;              ///< the OFF action came before the OFF
    bool isOffByKey_ = false;            ///< as behind a NOT, by one that is down, with the OFF action
    bool isStarting_ = false; ///< the page is on since the start, and no event or edit has changed the block
    /// What has changed it without an action, for which it is to act all the same.
    enum { Nothing, Start, Edit } toFollow_ = Nothing;
    std::weak_ptr<CorvaneElement> followed_; ///< what it has switched after an edit
};

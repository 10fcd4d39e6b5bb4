#pragma once

#include "Programming/Page/ActionElement.h"

/// Enables or disables a group, a page, a driver configuration or a virtual device, as the user's own switch
/// for it does, but outside of undo.
///
/// One that has an action for ON and one for OFF makes the item a layer: it follows the wire also where no
/// event has changed that, as at a start. What the user ticks by hand holds until the wire changes.
class PropertyElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    enum Action { NoAction, Enable, Disable, Toggle };

    PropertyElement();
    ~PropertyElement() override;
    /// What a block is made from that toggles the item.
    static QVariantMap defaultDictionaryWithCollection(const CorvaneElement &collection);

    /// Null when it has none, or when that is missing.
    std::shared_ptr<CorvaneElement> targetCollection() const;

    void performAction() override;
    void letGo() override { followSoon(); }
    void containerWasEnabled() override;
    void hierarchyDidChange() override;
    void elementsChangedIdentifiers(const IdentifierMap &newIdentifiers) override;
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;
    void passOverAction() override { followSoon(); }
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
    QVariant storedTarget() const;
    bool takeTarget(const QVariant &identifier);
    QVariant targetName() const;
    bool changeLastNameTo(const QVariant &name);
    QVariant hasMissingTarget() const { return target_ && !targetCollection(); }
    void itemChanged(const CorvaneElement *item);
    static bool wantsOn(Action wanted, const CorvaneElement &item);
    static void switchItem(CorvaneElement &item, bool isOn);
    static const PropertyElement *speakerFor(const CorvaneElement &item);
    static void decide(CorvaneElement &item);
    bool switchesItself() const { return hasAncestor(targetCollection().get()); }
    bool isLayerSwitch() const;
    bool isOnSinceStart() const;
    void followSoon();
    void follow();
    void takeBack();

    QString onWord_ = "None"; ///< as documents hold it. One that we don't know does nothing, and is kept.
    QString offWord_ = "None";
    quint64 target_ = 0;
    QString lastName_;

    // What it said last
    bool hasSpoken_ = false;
    bool saysOn_ = false;
    bool wantsOn_ = false; ///< the item
    std::weak_ptr<CorvaneElement> item_;
    quint64 spokeIn_ = 0; ///< the press for which it did
};

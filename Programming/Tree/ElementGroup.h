#pragma once

#include "Programming/Tree/ElementCollection.h"

class ProcessInfoController;

extern const Platform::NotificationName ElementGroupChangedNotification;

/// Holds pages, further groups and the like, and decides which of them run: by the applications that run or
/// are in front, and by letting only the first of them run that can.
class ElementGroup : public ElementCollection
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    ElementGroup();

    static quint64 numberOfChildrenInDictionary(const QVariantMap &dictionary);
    bool initWithDictionary(const QVariantMap &dictionary) override;
    QVariantMap dictRepresentation() const override;
    void buildChildren(const QVariantMap &dictionary) override;
    virtual void buildPages(const QVariantList &dictionaries);
    /// Makes a virtual device for `buildPages`; null for other dictionaries. `connectUsersProgramming` sets
    /// it, since the class of these devices stands on this one.
    static inline std::shared_ptr<CorvaneElement> (*virtualDeviceWithDictionary)(const QVariantMap &) =
        nullptr;

    ProcessInfoController &processInfoController() const { return *processInfoController_; }
    bool hasTargetApplicationRequirements() const;
    bool activatesOnlyOneChild() const { return activatesOnlyOneChild_; }
    /// While on, the children run whatever the condition says. Not stored.
    bool debug() const { return debug_; }
    void setDebug(bool debug);

    bool satisfiesTargetAppRequirements() const override;
    bool canActivateChildren() const override;
    void updateChildrenActiveState() override;
    void decideActivityOf(CorvaneElement &) override { updateChildrenActiveState(); }
    void enableChildren() override { updateChildrenActiveState(); }
    void disable() override;
    void resetChildValues() override;

    void registerModifier(const std::shared_ptr<ModifierElement> &modifier) override;
    void unregisterModifier(const std::shared_ptr<ModifierElement> &modifier) override;
    QStringList settingsLines() const override;

protected:
    bool readsKey(const QString &key) const override;

private:
    static const Setting settings[];
    void setProcessInfoController(const std::shared_ptr<ProcessInfoController> &controller);
    QVariant activatesOnlyOneChildProperty() const { return activatesOnlyOneChild_; }
    bool changeActivatesOnlyOneChildTo(const QVariant &value);
    QVariant processInfoEnabledProperty() const;
    bool changeProcessInfoEnabledTo(const QVariant &value);
    void activateOneChild();
    void conditionChanged();

    std::shared_ptr<ProcessInfoController> processInfoController_;
    Platform::Observations conditionObservations_;
    bool activatesOnlyOneChild_ = false;
    bool debug_ = false;
};

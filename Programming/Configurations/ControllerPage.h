#pragma once

#include "Peribus/HIDAttributes.h"
#include "Programming/Tree/ElementCollection.h"

class HIDActivitySource;
struct DriverMaps;

/// After every change of a page's settings.
extern const Platform::NotificationName ControllerPageActionsChanged;

/// One key or button that acts like another, or, with a usage of 0, not at all.
struct ActionPair {
    quint32 originalUsagePage = 0;
    quint32 originalUsage = 0;
    QString originalUsageName;
    quint32 actionUsagePage = 0;
    quint32 actionUsage = 0;
    QString actionUsageName;
};

/// A driver configuration: while it is active, the driver changes what the controls of one kind of device do.
///
/// Its properties are "MatchIndex" and "Action"; the pages for mice are in USBMousePage.h.
class ControllerPage : public ElementCollection
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    // Each of these answers null when there is no such page.
    static std::shared_ptr<ControllerPage> controllerPageWithDictionary(const QVariantMap &dictionary);
    static std::shared_ptr<ControllerPage> controllerPageWithDevice(const HIDDevice &device);
    /// What a new page for the device is made from; without a "Type" when it can have none.
    static QVariantMap defaultDictionaryWithDevice(const HIDDevice &device);
    static QVariantMap defaultDictionaryWithSource(const HIDActivitySource &source);

    /// What all active pages in the collection want of the device. Later ones win.
    static void collectDriverProperties(const ElementCollection &collection, DriverMaps &maps,
                                        const HIDDevice &device);

    /// Null in a page that names no device.
    const std::shared_ptr<HIDDeviceAttributes> &deviceAttributes() const { return deviceAttributes_; }
    /// 0 for every device of the kind, else the number of one among identical devices.
    quint32 matchIndex() const { return matchIndex_; }

    std::vector<ActionPair> controlActions() const;
    /// Replaces the two by what the control acts like. False when it acts as itself.
    bool actionForUsagePage(quint32 &usagePage, quint32 &usage) const;
    /// One undoable edit. The changes have the form of the table: by usage page and then by usage, both as
    /// decimal texts, an "ActionUsagePage" and an "ActionUsage". A control that acts as itself leaves it.
    void doModifyActionsWithChanges(const QVariantMap &changes);

    QString title() const override;
    ExportDependencies exportDependencies() const override;
    QStringList settingsLines() const override;

    void enable() override;
    void disable() override;
    void containerWasDisabled() override;
    void hierarchyDidChange() override;
    void elementsChangedIdentifiers(const IdentifierMap &newIdentifiers) override;

protected:
    virtual void updateDriverProperties(DriverMaps &maps) const;
    void settingChanged(const Setting &setting) override;

private:
    static const Setting settings[];
    QVariant isUntitled() const;
    bool dropTitleIf(const QVariant &value);
    QVariant storedDevice() const;
    bool takeDevice(const QVariant &value);
    QVariant actionsProperty() const { return actions_; }
    bool changeActionsTo(const QVariant &value);
    bool appliesTo(const HIDDevice &device) const;
    void signalDriver();

    std::shared_ptr<HIDDeviceAttributes> deviceAttributes_;
    quint32 matchIndex_ = 0;
    quint32 signalledMatchIndex_ = 0;
    QVariantMap actions_;
};

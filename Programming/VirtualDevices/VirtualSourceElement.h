#pragma once

#include "Programming/Sources/SourceElement.h"

class VirtualDevice;

extern const Platform::NotificationName VirtualSourceElement_VirtualSouceTypeChanged;

/// Base of the blocks that stand for a control of a virtual device. Such a block sends what arrives at its
/// input to the device, or reads the control back like any input block, or does both: its "VirtualSourceType"
/// says which.
class VirtualSourceElement : public SourceElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    enum Type { VirtualNone, VirtualSource, VirtualDestination, VirtualSourceDestination };
    Type virtualSourceType() const { return Type(type_); }
    using SourceElement::deviceAttributes;

    bool isSource() const override { return type_ & VirtualSource; }
    bool drawsModifierStatus() const override { return isSource(); }
    bool canSetModifierRequirements() const override { return type_ == VirtualSource; }
    bool canSetIncorrectModifierValue() const override { return type_ == VirtualSource; }
    bool canSetUpdateOnModifierChange() const override { return type_ == VirtualSource; }
    bool canSetDetachedValue() const override { return type_ == VirtualSource; }

    bool updateOutputValue(bool actionsEnabled) override;
    void performAction() override;
    void letGo() override;

    std::span<const ConnectionRow> inputRows() const override { return rowsFor(VirtualDestination); }
    std::span<const ConnectionRow> outputRows() const override { return rowsFor(VirtualSource); }
    void buildConnections() override;
    QSizeF backgroundImageSize() const override { return {180, type_ == VirtualSource ? 28.0 : 33.0}; }
    QPointF backgroundOrigin() const override { return {0, type_ == VirtualSource ? 5.0 : 0.0}; }
    QStringList settingsLines() const override;

    void addExportDependencies(ExportDependencies &dependencies) const override;
    void elementsChangedIdentifiers(const IdentifierMap &newIdentifiers) override;
    void hierarchyDidChange() override;
    void enable() override;

protected:
    /// Whether the control rests at 0, and so is let go when the block no longer runs.
    virtual bool isHeld() const { return true; }
    /// By which the device knows the block that holds a button. Other controls are set and not held.
    virtual quint64 holder() const { return 0; }
    std::shared_ptr<ActivitySourceValue>
    buildElementValue(const std::shared_ptr<HIDActivitySource> &source) override;
    void didChangeIdentity() override;
    void settingChanged(const Setting &setting) override;

private:
    static const Setting settings[];
    std::span<const ConnectionRow> rowsFor(Type direction) const;
    std::shared_ptr<VirtualDevice> virtualDevice();
    bool isStick() const;
    bool acts() const;
    bool followsWire();
    bool isWired() const;
    quint64 lastSetter();
    void tellLevel();

    qint64 type_ = VirtualDestination;
    qint64 typeOfPoints_ = VirtualNone; ///< the last type that was a direction
    qint32 value_ = 0;
    qint32 reportedValue_ = 0;
    Platform::Observations deviceStarts_;
    std::weak_ptr<VirtualDevice> device_;
    std::shared_ptr<HIDElementAttributes> heldControl_; ///< the one that got the reported value
};

#pragma once

#include "Devices/Sources/HIDActivitySource.h"
#include "Platform/Timer.h"
#include "Programming/Modifiers/ModifiedActionElement.h"

/// ON while a certain device is attached.
class DeviceElement : public ModifiedActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// What a new one for the source is made from.
    static QVariantMap defaultDictionaryWithSource(const ActivitySource &source);

    /// Null for a block without a device. It is changed with `doChange("Attributes",
    /// QVariant::fromValue(attributes))`, and its number among identical devices with `doChange("Index", 2)`.
    const std::shared_ptr<HIDDeviceAttributes> &deviceAttributes() const { return deviceAttributes_; }

    bool updateOutputValue(bool actionsEnabled) override;
    void determineInitialValue() override;
    bool modifierChanged(ModifierElement &modifier) override;
    void hierarchyDidChange() override;
    void tearDown() override;

    bool doChange(const QString &property, const QVariant &value) override;
    bool commonPropertiesWithDictionary(QVariantMap &properties) const override;
    QStringList settingsLines() const override;
    void addExportDependencies(ExportDependencies &dependencies) const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    QVariant storedAttributes() const;
    bool takeStoredAttributes(const QVariant &value);
    QVariant attributesProperty() const;
    bool changeDeviceAttributesTo(const QVariant &value);
    QVariant index() const { return deviceAttributes_ ? deviceAttributes_->index() : 0; }
    std::shared_ptr<DeviceType> deviceType() const;

    void findActivitySource();
    bool hasNews();
    void followDevice(bool isStart);
    void followSession();
    void requestOutputIfChanged();

    std::shared_ptr<HIDDeviceAttributes> deviceAttributes_;
    bool isAttached_ = false;
    bool hasNews_ = false; ///< the device has come or gone, and the event is still to be told
    bool isBuilt_ = false; ///< the tree has it. Until then no device is there for it.
    Platform::Observations sourceObservations_;
    Platform::Timer return_; ///< until it fires, a device that is not there may only be late
};

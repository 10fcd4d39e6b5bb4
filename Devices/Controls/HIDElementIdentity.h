#pragma once

#include "Devices/Types/DeviceType.h"

/// Which control of which device an input block stands for. Documents store it, and with it the block finds
/// its control again when the device comes back, or another one of the same model in its place.
class HIDElementIdentity : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    /// An ID of 0 stands for the record's cookie.
    HIDElementIdentity(const HIDElementAttributes &attributes, qint64 typeID);

    /// The control as it is known here and now. Never null.
    const std::shared_ptr<HIDElementAttributes> &elementAttributes() const { return elementAttributes_; }
    /// Null when the record has no device.
    const std::shared_ptr<HIDDeviceAttributes> &deviceAttributes() const
    {
        return elementAttributes_->deviceAttributes();
    }
    /// The ID that the control has here, which need not be the one that it was saved with: other machines and
    /// other releases of a device number its controls differently. 0 when the saved one means another control
    /// and there is no such control.
    qint64 elementTypeID() const;

    /// What the device types say now. Null when they don't know it.
    std::shared_ptr<DeviceType> deviceType() const;
    std::shared_ptr<ElementType> elementType() const;

    /// Follows the attached control that it was found to stand for.
    void takeAttributesFromElement(const VXHIDElement &element);

    /// Whether both stand for the same control of the same model.
    bool isEqual(const HIDElementIdentity &other) const;

    QString description() const override;

    // What an input block's dictionary says of its identity.

    /// What the identity was made with, whatever is known of the control here.
    void addToDictionary(QVariantMap &dictionary) const;
    /// Nothing, after a line in the log, when the block is not to be made of that dictionary. Null when it
    /// has no identity.
    static std::optional<std::shared_ptr<HIDElementIdentity>> withDictionary(const QVariantMap &dictionary);

    // What an input block becomes when the user picks something else for it.

    static constexpr qint64 sameIndex = std::numeric_limits<qint64>::max();
    /// What is null or `sameIndex` stays as it is in the current identity, which may itself be null. Null
    /// when that leaves no device.
    static std::shared_ptr<HIDElementIdentity> byChanging(const HIDElementIdentity *current,
                                                          std::shared_ptr<HIDDeviceAttributes> device,
                                                          qint64 deviceIndex,
                                                          std::shared_ptr<HIDElementAttributes> element);
    static std::shared_ptr<HIDElementIdentity> withElementType(const ElementType &elementType,
                                                               std::shared_ptr<HIDDeviceAttributes> device);

private:
    const std::shared_ptr<HIDElementAttributes> saved_;
    const qint64 savedTypeID_;
    std::shared_ptr<HIDElementAttributes> elementAttributes_;
};

#pragma once

#include "Devices/Types/DeviceType.h"

/// Which control of which device an input block stands for. Documents store it, and with it the block finds
/// its control again when the device comes back, or another one of the same model in its place.
class HIDElementIdentity : public Platform::Object
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    /// The attributes take over what the element type with that ID says. 0 stands for no element type.
    HIDElementIdentity(const HIDElementAttributes &attributes, qint64 typeID);

    /// Never null.
    const std::shared_ptr<HIDElementAttributes> &elementAttributes() const { return elementAttributes_; }
    /// Null when the record has no device.
    const std::shared_ptr<HIDDeviceAttributes> &deviceAttributes() const
    {
        return elementAttributes_->deviceAttributes();
    }
    qint64 elementTypeID() const { return elementTypeID_; }

    /// What the device types say now. Null when they don't know it.
    std::shared_ptr<DeviceType> deviceType() const;
    std::shared_ptr<ElementType> elementType() const;

    /// Follows the attached control that it was found to stand for.
    void takeAttributesFromElement(const VXHIDElement &element);

    /// Whether both stand for the same control of the same model.
    bool isEqual(const HIDElementIdentity &other) const;

    QString description() const override;

    // What an input block's dictionary says of its identity.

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
    std::shared_ptr<HIDElementAttributes> elementAttributes_;
    qint64 elementTypeID_;
};

#pragma once

#include "Devices/Types/ElementType.h"

#include <map>

/// What the program knows of one version of a kind of device, whether one is attached or not: what it is
/// called, which classes serve it, and its controls.
class DeviceType : public DeviceTypeRecord<HIDDevice>
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    static std::shared_ptr<DeviceType> withDevice(VXHIDDevice &device);
    /// Null, after a line in the log, when the dictionary is none of a device type. The version is that of
    /// dictionaries which have none.
    static std::shared_ptr<DeviceType> withDictionary(const QVariantMap &dictionary, quint64 minimumVersion,
                                                      const HolderClass &kind = classObject);
    bool initWithDictionary(const QVariantMap &dictionary) override;
    QVariantMap dictRepresentation() const override;
    /// As an item of an export file.
    QVariantMap scratchpadRepresentation() const;

    std::shared_ptr<DeviceType> copy() const;
    bool isEqual(const DeviceTypeRecord &other) const override;
    /// A copy that takes over what the other says, and has the other's controls only.
    std::shared_ptr<DeviceType> deviceTypeByMergingDeviceType(const DeviceType &other,
                                                              bool otherHasPriority) const;
    /// The same with one that comes with the program, which need not list all controls. What the user hid or
    /// keeps from scrolling stays so, once this is a type that the user has.
    std::shared_ptr<DeviceType> deviceTypeByMergingBuiltInType(const DeviceType &builtIn,
                                                               bool isUsersType) const;
    /// Takes the controls that only the other has.
    void addWhatIsMissing(const DeviceType &other);
    /// Takes the other's names, whose controls may have other numbers. Without priority only where the user
    /// gave none; with it also which controls are hidden.
    void takeNames(const DeviceType &other, bool otherHasPriority);
    /// Whether the other has all inputs that this one has, with the same numbers.
    bool hasOnlyInputsOf(const DeviceType &other) const;
    /// Adds the lights and settings that such devices have without declaring them.
    void addSpecialControls();

    QString userManufacturer;
    QString userProduct;
    QString title = automaticTitle;
    QString className;        ///< the page class of its driver configurations
    QString coordinatorClass; ///< the class of its device coordinators
    QString preferredSortMethod;
    quint64 deviceTypeVersion = currentVersion;
    bool multipleIndicies = false; ///< several were attached at once, so that their indexes matter
    bool hidden = false;

    static constexpr auto automaticTitle = "<Automatic>";
    static constexpr quint64 currentVersion = 450;

    /// The names that the device itself gives.
    const QString &standardManufacturer() const { return fields_.manufacturer; }
    const QString &standardProduct() const { return fields_.product; }
    const QString &manufacturer() const override
    {
        return userManufacturer.isEmpty() ? fields_.manufacturer : userManufacturer;
    }
    const QString &product() const override { return userProduct.isEmpty() ? fields_.product : userProduct; }
    /// Takes its names and its controls anew. Controls that are still there keep what the user made of them.
    void updateFromDevice(VXHIDDevice &device);

    /// By their type IDs.
    using ElementTypes = std::map<qint64, std::shared_ptr<ElementType>>;
    const ElementTypes &standardElementTypeCache() const { return standardElementTypes_; }
    const ElementTypes &nonStandardElementTypeCache() const { return nonStandardElementTypes_; }

    // In the order that the device type prefers.
    using SortedElementTypes = std::vector<std::shared_ptr<ElementType>>;
    SortedElementTypes standardElementTypes() const { return sortedElementTypes({&standardElementTypes_}); }
    SortedElementTypes nonStandardElementTypes() const
    {
        return sortedElementTypes({&nonStandardElementTypes_});
    }
    SortedElementTypes allElementTypes() const
    {
        return sortedElementTypes({&standardElementTypes_, &nonStandardElementTypes_});
    }
    /// The controls that users are offered, in every list; with those that they have hidden.
    SortedElementTypes listedElementTypes() const;
    bool containsElementType(const ElementType &elementType) const;

    // Each of these answers null when there is none.
    std::shared_ptr<ElementType> elementTypeForTypeID(qint64 typeID) const;
    std::shared_ptr<ElementType> standardElementTypeForCookie(quint32 cookie) const;
    std::shared_ptr<ElementType> nonStandardElementTypeForCookie(quint32 cookie) const;
    std::shared_ptr<ElementType> elementTypeForUsagePage(quint32 page, quint32 usage,
                                                         bool allowNonStandard) const;
    std::shared_ptr<ElementType> elementTypeWithName(const QString &name, bool allowNonStandard) const;
    std::shared_ptr<ElementType> elementTypeForEvent(const HIDValueEvent &event) const;

    QString description() const override;
    QString descriptiveLabel() const;

private:
    static const Setting settings[];
    template <ElementTypes DeviceType::*member>
    QVariant storedElementTypes() const;
    template <ElementTypes DeviceType::*member>
    bool takeElementTypes(const QVariant &value);
    void add(ElementTypes &types, std::shared_ptr<ElementType> type);
    SortedElementTypes sortedElementTypes(std::initializer_list<const ElementTypes *> sets) const;
    std::shared_ptr<ElementType> findInSets(bool allowNonStandard, const auto &isWanted) const;

    ElementTypes standardElementTypes_;
    ElementTypes nonStandardElementTypes_;
};

/// A device type that the user has. Those of older releases don't say which controls are doubtful or
/// spurious.
class UserDeviceType : public DeviceType
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    bool initWithDictionary(const QVariantMap &dictionary) override;
};

/// From a device type whose settings, or those of its controls, were changed.
extern const Platform::NotificationName DevicePreferencesChangedNotification;

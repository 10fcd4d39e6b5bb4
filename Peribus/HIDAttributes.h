#pragma once

#include "Peribus/HIDDevice.h"
#include "Peribus/HIDElement.h"

#include "Platform/Object.h"

/// The records by which documents, the pasteboard and the program's own lists remember devices and their
/// elements. They never change and so are shared. Their dictionaries hold what the keys of HIDDevice.h and
/// HIDElement.h name.

class HIDElementAttributes;

class HIDDeviceAttributes : public Platform::Object, public HIDDevice
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    using Elements = std::vector<std::shared_ptr<HIDElementAttributes>>;

    explicit HIDDeviceAttributes(const HIDDeviceFields &fields, Elements elements = {},
                                 quint32 properties = ~0u);
    /// Null when this is no dictionary of a device.
    static std::shared_ptr<HIDDeviceAttributes> attributesWithDictionary(const QVariant &dictionary);
    QVariantMap dictRepresentation(bool includeElements) const;

    const Elements &elementAttributes() const { return elements_; }
    /// The fields that were set, as a mask for `HIDDevice::matches`.
    quint32 properties() const { return properties_; }

    QString description() const override;

private:
    Elements elements_;
    quint32 properties_;
};

class HIDElementAttributes : public Platform::Object, public HIDElement
{
public:
    static const Platform::Class classObject;
    const Platform::Class &classOf() const override { return classObject; }

    explicit HIDElementAttributes(const HIDElementFields &fields,
                                  std::shared_ptr<HIDDeviceAttributes> device = nullptr,
                                  quint32 properties = ~0u);
    /// Null when this is no dictionary of an element. One with a device that can't be read has no device.
    static std::shared_ptr<HIDElementAttributes> attributesWithDictionary(const QVariant &dictionary);
    QVariantMap dictRepresentation(bool includeDevice) const;

    /// Stands for no element of the device in particular.
    static std::shared_ptr<HIDElementAttributes>
    placeholderAttributesWithDeviceAttributes(std::shared_ptr<HIDDeviceAttributes> device);
    bool isPlaceholderElement() const;

    std::shared_ptr<HIDDevice> device() const override { return device_; }
    const std::shared_ptr<HIDDeviceAttributes> &deviceAttributes() const { return device_; }
    /// The fields that were set, as a mask for `HIDElement::matches`.
    quint32 properties() const { return properties_; }

    QString description() const override;

private:
    std::shared_ptr<HIDDeviceAttributes> device_;
    quint32 properties_;
};

/// Pasteboard types of the two dictionaries.
inline constexpr auto HIDDeviceAttributesPboardType = "com.halvex.uti.Peribus.DeviceAttributes";
inline constexpr auto HIDElementAttributesPboardType = "com.halvex.uti.Peribus.ElementAttributes";

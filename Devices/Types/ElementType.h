#pragma once

#include "Devices/Types/DeviceTypeRecord.h"
#include "Peribus/VXHIDDevice.h"

class DeviceType;
struct SpecialControl;

/// How one control of a kind of device is called, shown and decoded. Most stand for one element of the
/// device, by its cookie. Those of the classes below are cut out of an element's value and can share its
/// cookie.
class ElementType : public DeviceTypeRecord<HIDElement>
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    static std::shared_ptr<ElementType> withElement(const HIDElement &element);
    static std::shared_ptr<ElementType> withSpecialControl(const SpecialControl &control);
    /// In the class that the dictionary has the keys of. Null, after a line in the log, when it can't be
    /// read.
    static std::shared_ptr<ElementType> elementTypeWithDictionary(const QVariantMap &dictionary);
    bool initWithDictionary(const QVariantMap &dictionary) override;
    QVariantMap dictRepresentation() const override;

    std::shared_ptr<ElementType> copy() const;
    bool isEqual(const DeviceTypeRecord &other) const override;
    /// A copy that takes over what the other says. When the other has priority that is all but its identity.
    std::shared_ptr<ElementType> elementTypeByMergingElementType(const ElementType &other,
                                                                 bool otherHasPriority) const;

    /// The cookie, or, for those with a decoder of their own, a number of 0 or below.
    qint64 typeID = 0;
    bool isStandard() const { return typeID > 0; }

    QString userName;            ///< what the user calls it
    QString standardClass;       ///< the block that stands for it
    QString userClass;           ///< the block that the user wants to stand for it
    QString elementTypeBehavior; ///< "ScrollDial" makes its value that of a scroll dial
    quint64 elementTypeVersion = 0;
    bool hidden = false; ///< not offered to the user
    bool scroll = true;
    bool polling = false;  ///< values that say nothing new are dropped
    bool spurious = false; ///< the device declares it without having it
    bool doubtful = false; ///< perhaps so, until its first event
    std::weak_ptr<DeviceType> deviceType;

    const QString &standardName() const { return fields_.name; }
    const QString &name() const override { return userName.isEmpty() ? fields_.name : userName; }
    const QString &className() const { return userClass.isEmpty() ? standardClass : userClass; }
    std::shared_ptr<HIDDevice> device() const override;

    /// Whether it belongs into lists of its device's controls. Lists of what can be used leave out the hidden
    /// ones too.
    bool isListed() const;

    /// Whether the event is one of this control's, and the control is pressed or moved by it.
    bool canHandleEvent(const HIDValueEvent &event) const;
    /// What the event says of this control.
    virtual qint64 valueFromEvent(const HIDValueEvent &event) const { return event.integer; }

    // Orders for `std::ranges::sort`.
    static bool compareCookie(const ElementType &one, const ElementType &other);
    static bool compareStandardName(const ElementType &one, const ElementType &other);
    static bool compareStandardCookieCustomName(const ElementType &one, const ElementType &other);

    QString description() const override;

private:
    static const Setting settings[];
};

/// A key of a keyboard that reports its pressed keys in slots: it is pressed when one holds its value.
class ArrayValueElementType : public ElementType
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    quint64 arrayElementSize = 0; ///< bits of a slot: 8, 16 or 32
    qint64 requisiteValue = 0;

    qint64 valueFromEvent(const HIDValueEvent &event) const override;
    QString description() const override;

private:
    static const Setting settings[];
};

/// Pressed when the bytes that the mask leaves of the value are those given.
class BitMaskValueElementType : public ElementType
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    QByteArray maskData;
    QByteArray valueData;

    qint64 valueFromEvent(const HIDValueEvent &event) const override;
    QString description() const override;

private:
    static const Setting settings[];
};

/// A number somewhere in the value.
class OffsetIntValueElementType : public ElementType
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    bool bigEndian = false;
    bool signedValue = false;
    quint64 intSize = 0; ///< bits: 4, 8, 16 or 32
    quint64 offset = 0;  ///< bits, a multiple of 4

    bool initWithDictionary(const QVariantMap &dictionary) override;
    qint64 valueFromEvent(const HIDValueEvent &event) const override;
    QString description() const override;

private:
    static const Setting settings[];
};

/// From an element type whose settings were changed.
extern const Platform::NotificationName ElementPreferencesChangedNotification;

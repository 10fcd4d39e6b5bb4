#pragma once

#include "Common/PropertyHolder.h"
#include "Peribus/RecordFields.h"

/// Base of what the program knows of devices and of elements: it answers as the device framework's `Base` does, and
/// has more settings.
template <class Base>
class DeviceTypeRecord : public PropertyHolder, public Base
{
public:
    /// Equal settings, in an object of this one's class.
    virtual bool isEqual(const DeviceTypeRecord &other) const
    {
        return this == &other || (other.isKindOf(classOf()) && ownProperties() == other.ownProperties());
    }

protected:
    QVariantMap ownProperties() const
    {
        QVariantMap properties;
        addPropertiesToDictionary(properties);
        return properties;
    }

    template <class Record>
    std::shared_ptr<Record> copyAs() const
    {
        const auto copy = std::static_pointer_cast<Record>(classOf().make());
        copy->setProperties(ownProperties());
        return copy;
    }

    /// Where a setting lives that is a member of the framework's fields.
    template <auto member>
    static Field shared()
    {
        return {&DeviceTypeRecord::template value<member>, &DeviceTypeRecord::template take<member>};
    }

private:
    template <auto member>
    QVariant value() const
    {
        return storedValue(this->fields_.*member);
    }
    template <auto member>
    bool take(const QVariant &value)
    {
        return readValue(this->fields_.*member, value);
    }
};

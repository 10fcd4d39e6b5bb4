#pragma once

#include "Basics/PropertyHolder.h"
#include "Peribus/RecordFields.h"

/// Base of what the program knows of devices and of their controls: it answers as the device framework's
/// `Base` does, and has more settings.
template <class Base>
class DeviceTypeRecord : public PropertyHolder, public Base
{
public:
    /// Whether the other is of this one's class and has the same settings.
    virtual bool isEqual(const DeviceTypeRecord &other) const
    {
        const auto isSame = [&](const Setting &setting) {
            return setting.property.isEmpty() || setting.field.value(*this) == setting.field.value(other);
        };
        return this == &other || (other.isKindOf(classOf()) && forEachSetting(&classOf(), isSame));
    }

protected:
    /// Another of this one's class, with the same settings.
    template <class Record>
    std::shared_ptr<Record> copyAs() const
    {
        const auto copy = std::static_pointer_cast<Record>(classOf().make());
        forEachSetting(&classOf(), [&](const Setting &setting) {
            if (!setting.property.isEmpty())
                setting.field.change(*copy, setting.field.value(*this), 0);
            return true;
        });
        return copy;
    }

    /// For merging: what the other record doesn't say stays.
    static void takeUnlessEmpty(QString &text, const QString &newText)
    {
        if (!newText.isEmpty())
            text = newText;
    }

    enum Presence { Optional, Required };
    /// A setting that is one of the framework's fields. An empty text is not written.
    template <auto member>
    static Setting framework(const char *key, Reading reading, Presence presence = Optional)
    {
        return {
            .key = key,
            .field = {&DeviceTypeRecord::template value<member>, &DeviceTypeRecord::template take<member>},
            .reading = reading,
            .required = presence == Required,
            .sparse = reading == Reading::String,
            .maximum = reading == Reading::String ? std::optional(longestName) : std::nullopt};
    }

private:
    template <auto member>
    QVariant value() const
    {
        const auto &field = this->fields_.*member;
        if constexpr (std::is_enum_v<std::remove_cvref_t<decltype(field)>>)
            return quint32(field);
        else
            return field;
    }
    template <auto member>
    bool take(const QVariant &value)
    {
        return readValue(this->fields_.*member, value);
    }
};

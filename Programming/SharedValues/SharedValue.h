#pragma once

#include "Basics/PropertyHolder.h"

#include <functional>

extern const Platform::NotificationName SharedValueNameDidChangeNotification;

/// A named value that blocks of all pages set and watch. Its name and identifier are stored, the value is
/// not.
class SharedValue : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    /// The context is whatever the one who set the value gave along, so that it can tell its own changes.
    using Handler =
        std::function<void(quint64 identifier, qint32 oldValue, qint32 newValue, const void *context)>;
    /// Ends the observation when the last copy of it goes.
    using Observation = std::shared_ptr<const Handler>;

    SharedValue();
    QString description() const override;

    quint64 identifier() const { return identifier_; }
    /// Answers the identifier that it had.
    quint64 resetIdentifier();
    QString name() const { return name_; }
    void setName(const QString &name) { name_ = name; }
    void doChangeNameTo(const QString &name) { doChange("Name", name); }

    qint32 value() const { return value_; }
    /// Tells the observers also when the value stays the same.
    void setElementValue(qint32 value, const void *context);

    [[nodiscard]] Observation addObservation(Handler handler);
    size_t observationCount() const;

private:
    static const Setting settings[];
    std::vector<std::weak_ptr<const Handler>> observations_;
    quint64 identifier_;
    QString name_ = "New Shared Value";
    qint32 value_ = 0;
};

#pragma once

#include "Platform/Object.h"
#include "Platform/Services.h"

/// A connection to the first service that matches a dictionary and that the subclass accepts.
class UserClientInterface : public Platform::Object
{
public:
    /// Where `getPropertyWithKey` looks when the service itself has no such property.
    enum PropertyOptions : quint32 { AskParent = 1, AskChildren = 2 };
    using Kind = bool (*)(const QVariant &);

    /// Connects; answers whether there is a connection now.
    bool connect(const QVariantMap &matchingDictionary, quint32 type = 0);

    /// Answers whether the connection counts as running now. A driver that is not ready is asked for up to 5
    /// seconds.
    bool start();
    /// Answers whether it no longer counts as running.
    bool stop();
    bool isRunning() const { return isRunning_; }

    /// The value when it is of that kind, one of `Platform::isDictionary`, `isArray`, `isString`, `isData`
    /// and `isNumber`. A boolean asked for as a number is 0 or 1.
    QVariant getPropertyWithKey(const QString &key, Kind kind, quint32 options = 0) const;

    const std::shared_ptr<Platform::Service> &service() const { return service_; }
    QString description() const override;

protected:
    virtual bool acceptService(const Platform::Service &) const { return true; }
    /// The driver's own methods for opening and closing, when it has them.
    virtual std::optional<quint32> getOpenMethodIndex() const { return {}; }
    virtual std::optional<quint32> getCloseMethodIndex() const { return {}; }

    Platform::ServiceConnection *dataPort() const { return dataPort_.get(); }

private:
    bool openInterface();
    bool closeInterface();
    QVariant propertyInTree(const QString &key, quint32 options) const;

    std::shared_ptr<Platform::Service> service_;
    std::unique_ptr<Platform::ServiceConnection> dataPort_;
    bool isRunning_ = false;
};

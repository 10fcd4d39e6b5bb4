#pragma once

#include "Platform/ResultCode.h"

#include <QVariant>

#include <functional>
#include <memory>
#include <span>
#include <vector>

/// Services that programs find by their properties and call by numbered methods.
namespace Platform
{

/// An open connection to a service, which ends with the object. Calls may come from several threads at once.
class ServiceConnection
{
public:
    virtual ~ServiceConnection() = default;
    virtual ResultCode call(quint32 method, std::span<const quint64> scalars = {},
                            QByteArrayView structure = {}) = 0;
};

class Service
{
public:
    virtual ~Service() = default;

    /// Invalid when the service has none of that name. "IOProviderClass" is the name of the service's class.
    virtual QVariant property(const QString &key) const = 0;
    virtual std::shared_ptr<Service> parent() const { return nullptr; }
    virtual std::vector<std::shared_ptr<Service>> children() const { return {}; }

    virtual ResultCode open(quint32 type, std::unique_ptr<ServiceConnection> &connection) = 0;
};

/// The services that are there. All calls come from the main thread.
class Services
{
public:
    using Handler = std::function<void(const std::shared_ptr<Service> &)>;

    void publish(std::shared_ptr<Service> service);
    void withdraw(const std::shared_ptr<Service> &service);

    /// Those whose properties have all the values of the dictionary.
    std::vector<std::shared_ptr<Service>> matching(const QVariantMap &dictionary) const;

    /// Reports every matching service once, those present and later arrivals, on the main loop and never
    /// within the call that started the watch or published the service. The watch ends with the object it
    /// answers.
    std::shared_ptr<void> watch(const QVariantMap &dictionary, Handler handler);

private:
    struct Watch;
    static void report(const std::shared_ptr<Watch> &watch, const std::shared_ptr<Service> &service);

    std::vector<std::shared_ptr<Service>> services_;
    std::vector<std::weak_ptr<Watch>> watches_;
};

} // namespace Platform

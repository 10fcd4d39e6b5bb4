#include "Platform/Services.h"

#include "Platform/Machine.h"
#include "Platform/PropertyLists/Values.h"

#include <algorithm>

namespace Platform
{

struct Services::Watch {
    QVariantMap dictionary;
    Handler handler;
};

namespace
{

bool matches(const Service &service, const QVariantMap &dictionary)
{
    return std::all_of(dictionary.keyValueBegin(), dictionary.keyValueEnd(), [&](const auto &wanted) {
        return areEqual(service.property(wanted.first), wanted.second);
    });
}

} // namespace

void Services::publish(std::shared_ptr<Service> service)
{
    std::erase_if(watches_, [](const auto &watch) { return watch.expired(); });
    for (const auto &each : watches_) {
        if (const auto watch = each.lock(); watch && matches(*service, watch->dictionary))
            report(watch, service);
    }
    services_.push_back(std::move(service));
}

void Services::withdraw(const std::shared_ptr<Service> &service) { std::erase(services_, service); }

std::vector<std::shared_ptr<Service>> Services::matching(const QVariantMap &dictionary) const
{
    std::vector<std::shared_ptr<Service>> found;
    std::ranges::copy_if(services_, std::back_inserter(found),
                         [&](const auto &service) { return matches(*service, dictionary); });
    return found;
}

std::shared_ptr<void> Services::watch(const QVariantMap &dictionary, Handler handler)
{
    const auto watch = std::make_shared<Watch>(dictionary, std::move(handler));
    watches_.push_back(watch);
    for (const auto &service : matching(dictionary))
        report(watch, service);
    return watch;
}

void Services::report(const std::shared_ptr<Watch> &watch, const std::shared_ptr<Service> &service)
{
    Machine::current().mainLoop().callLater([watch = std::weak_ptr(watch), service] {
        if (const auto present = watch.lock())
            present->handler(service);
    });
}

} // namespace Platform

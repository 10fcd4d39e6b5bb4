#include "Platform/Services.h"

#include "Support/TestMachine.h"

#include <gtest/gtest.h>

using namespace Platform;

namespace
{

struct NamedService : Service {
    explicit NamedService(const QString &className) : name(className) {}
    QVariant property(const QString &key) const override
    {
        return key == "IOProviderClass" ? QVariant(name) : QVariant();
    }
    ResultCode open(quint32, std::unique_ptr<ServiceConnection> &) override { return resultNoDevice; }

    QString name;
};

} // namespace

TEST(Services, WatchReportsThosePresentAndLaterOnesOnceEach)
{
    Services &services = testMachine().services();
    const auto early = std::make_shared<NamedService>("Driver");
    const auto other = std::make_shared<NamedService>("Other");
    const auto late = std::make_shared<NamedService>("Driver");
    services.publish(early);
    services.publish(other);

    std::vector<std::shared_ptr<Service>> reported;
    auto watch = services.watch({{"IOProviderClass", "Driver"}},
                                [&](const auto &service) { reported.push_back(service); });
    EXPECT_TRUE(reported.empty()) << "The creator's current work is not over";
    testMachine().settle();
    services.publish(late);
    testMachine().settle();
    EXPECT_EQ(reported, (std::vector<std::shared_ptr<Service>>{early, late}));

    services.publish(std::make_shared<NamedService>("Driver"));
    watch.reset();
    testMachine().settle();
    EXPECT_EQ(reported.size(), 2U);
}

#include "Output/Driver/CorvaneTask.h"
#include "Output/Driver/MasterDriver.h"
#include "Output/Driver/MasterDriverInterface.h"
#include "Output/Driver/UserClientInterface.h"

#include "Platform/Log.h"
#include "Platform/PropertyLists/Values.h"

#include "Support/TestMachine.h"

#include <gmock/gmock.h>

#include <deque>
#include <thread>

using namespace Platform;
using testing::ElementsAre;

namespace
{

/// Writes down the calls it gets: the method, its first argument and how many bytes came with it.
class RecordingService : public Service
{
public:
    explicit RecordingService(QStringList &calls, const char *name = MasterDriver::className)
        : properties{{"IOProviderClass", name}}, calls_(calls)
    {
    }

    QVariant property(const QString &key) const override { return properties.value(key); }
    std::shared_ptr<Service> parent() const override { return above; }
    std::vector<std::shared_ptr<Service>> children() const override { return below; }

    ResultCode open(quint32, std::unique_ptr<ServiceConnection> &connection) override
    {
        connection = std::make_unique<Connection>(*this);
        return resultSuccess;
    }

    QVariantMap properties;
    std::shared_ptr<Service> above;
    std::vector<std::shared_ptr<Service>> below;
    QMap<quint32, ResultCode> results;
    std::function<void(quint32 method)> beforeCall = [](quint32) {};

private:
    struct Connection : ServiceConnection {
        explicit Connection(RecordingService &called) : service(called) {}
        ResultCode call(quint32 method, std::span<const quint64> scalars, QByteArrayView structure) override
        {
            service.beforeCall(method);
            service.calls_ +=
                QString("%1(%2)%3")
                    .arg(method)
                    .arg(scalars.empty() || method == MasterDriver::Open ? "" : QString::number(scalars[0]))
                    .arg(structure.empty() ? "" : QString(" %1").arg(structure.size()));
            return service.results.value(method, resultSuccess);
        }
        RecordingService &service;
    };

    QStringList &calls_;
};

struct MasterDriverInterfaceTest : testing::Test {
    QStringList calls;
    std::shared_ptr<RecordingService> service = std::make_shared<RecordingService>(calls);
    MasterDriverInterface interface;

    void publish(const std::shared_ptr<Service> &published)
    {
        testMachine().services().publish(published);
        testMachine().settle();
    }
    QStringList takeCalls() { return std::exchange(calls, {}); }
};

TEST_F(MasterDriverInterfaceTest, OpensTheDriverBeforeTheFirstCallAndAfterEachClose)
{
    LogCapture log;
    interface.startVirtualNubs();
    interface.close();
    EXPECT_FALSE(interface.isConnected());

    bool wasAnnounced = false;
    Observations observations;
    observations.observe(MasterDriverInterfaceConnectedNotification, &interface, [&](const Notification &) {
        wasAnnounced = interface.isConnected();
        interface.startVirtualNubs();
    });
    publish(service);
    EXPECT_TRUE(wasAnnounced);
    EXPECT_THAT(takeCalls(), ElementsAre("0()", "24(59)"));

    interface.transmitCorvaneTaskData(QByteArray(CorvaneTask::longestData + 16, 0));
    interface.close();
    interface.resetCorvaneMasterDriver();
    EXPECT_THAT(takeCalls(), ElementsAre("3(256) 4096", "3(1) 16", "1()", "0()", "25(0)"));
    EXPECT_THAT(log.messages(), ElementsAre());

    service->results = {{MasterDriver::ResetMouse, resultError}};
    interface.resetVirtualMouse();
    EXPECT_EQ(log.messages().size(), 1);
}

TEST_F(MasterDriverInterfaceTest, StaysUsableWhenAnotherThreadCallsWhileItCloses)
{
    publish(service);
    interface.startVirtualNubs();
    takeCalls();
    std::thread other;
    service->beforeCall = [&](quint32 method) {
        if (method != MasterDriver::Close)
            return;
        other = std::thread([&] { interface.resetVirtualKeyboard(); });
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    };
    interface.close();
    other.join();
    EXPECT_THAT(takeCalls(), ElementsAre("1()", "0()", testing::_)) << "closed, and only then opened again";
}

TEST_F(MasterDriverInterfaceTest, OpensAReloadedDriverAnew)
{
    publish(service);
    interface.startVirtualNubs();
    takeCalls();
    publish(std::make_shared<RecordingService>(calls));
    interface.startVirtualNubs();
    EXPECT_THAT(takeCalls(), ElementsAre("1()", "0()", "24(59)"));
}

TEST_F(MasterDriverInterfaceTest, AddsDevicesToOlderDriversToo)
{
    LogCapture log;
    publish(service);
    service->results = {{MasterDriver::AddDevice, resultUnsupported},
                        {MasterDriver::AddDeviceOlderForm, resultUnsupported}};
    interface.addVirtualDevice(QByteArray(100, 'd'), 0);
    interface.removeVirtualDevice(QByteArray(100, 'd'));
    EXPECT_THAT(takeCalls(), ElementsAre("0()", "27(0) 100", "20() 100", "21() 40"));
    EXPECT_THAT(log.messages(), ElementsAre());
}

struct RetryingClient : UserClientInterface {
    bool acceptService(const Service &service) const override { return service.property("Name") == "wanted"; }
    std::optional<quint32> getOpenMethodIndex() const override { return 7; }
    std::optional<quint32> getCloseMethodIndex() const override { return 8; }
};

TEST(UserClientInterface, AsksADriverThatIsNotReadyForFiveSeconds)
{
    QStringList calls;
    const auto refused = std::make_shared<RecordingService>(calls, "Driver");
    testMachine().services().publish(refused);
    RetryingClient client;
    EXPECT_FALSE(client.connect({{"IOProviderClass", "Driver"}}));

    const auto service = std::make_shared<RecordingService>(calls, "Driver");
    service->properties["Name"] = "wanted";
    service->results = {{7, resultNoDevice}};
    testMachine().services().publish(service);
    ASSERT_TRUE(client.connect({{"IOProviderClass", "Driver"}}));
    EXPECT_TRUE(client.stop());
    EXPECT_FALSE(client.start());
    EXPECT_EQ(calls.size(), 50);

    service->results.clear();
    EXPECT_TRUE(client.start() && client.start());
    EXPECT_TRUE(client.stop());
    EXPECT_EQ(calls.mid(50), (QStringList{"7()", "8()"}));
}

TEST(UserClientInterface, FindsPropertiesOfTheServiceThenItsParentThenItsChildren)
{
    QStringList calls;
    const auto make = [&](const QVariantMap &properties) {
        auto service = std::make_shared<RecordingService>(calls, "Driver");
        service->properties.insert(properties);
        return service;
    };
    const auto service = make({{"own", 1}, {"flag", true}});
    service->above = make({{"own", 2}, {"shared", 2}});
    service->below = {make({}), make({{"shared", 3}, {"low", 3}})};
    testMachine().services().publish(service);
    UserClientInterface client;
    ASSERT_TRUE(client.connect({{"IOProviderClass", "Driver"}}));

    constexpr quint32 everywhere = UserClientInterface::AskParent | UserClientInterface::AskChildren;
    const struct {
        const char *key;
        UserClientInterface::Kind kind;
        quint32 options;
        QVariant value;
    } cases[] = {
        {"own", isNumber, everywhere, 1},    {"shared", isNumber, everywhere, 2},
        {"low", isNumber, everywhere, 3},    {"shared", isNumber, UserClientInterface::AskChildren, 3},
        {"shared", isNumber, 0, QVariant()}, {"own", isString, everywhere, QVariant()},
        {"flag", isNumber, 0, 1U},           {"flag", isString, 0, QVariant()},
    };
    for (const auto &each : cases)
        EXPECT_EQ(client.getPropertyWithKey(each.key, each.kind, each.options), each.value) << each.key;
}

} // namespace

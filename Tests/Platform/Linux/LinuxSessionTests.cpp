#include "Platform/Linux/Bus.h"
#include "Platform/Linux/LinuxMachine.h"

#include "Support/BusDaemon.h"

#include <QCoreApplication>

#include <gtest/gtest.h>

#include <systemd/sd-bus.h>

#include <poll.h>
#include <unistd.h>

#include <atomic>
#include <thread>

using namespace Platform;

namespace
{

/// Stands for systemd's own service, on a bus of its own.
class SleepService
{
public:
    SleepService()
    {
        ::sd_bus_open_system(&bus_);
        ::sd_bus_add_object_vtable(bus_, nullptr, "/org/freedesktop/login1", "org.freedesktop.login1.Manager",
                                   methods, this);
        ::sd_bus_request_name(bus_, "org.freedesktop.login1", 0);
        thread_ = std::thread([this] { serve(); });
    }

    ~SleepService()
    {
        hasEnded_ = true;
        thread_.join();
        ::sd_bus_flush_close_unref(bus_);
    }

    /// Sleeps as soon as nobody asks for a delay any more, and wakes.
    void sleepAndWake() { isSleepNear_ = true; }
    std::atomic<int> delays = 0; ///< that were asked for

private:
    static int inhibit(sd_bus_message *call, void *service, sd_bus_error *)
    {
        auto &self = *static_cast<SleepService *>(service);
        int ends[2];
        EXPECT_EQ(::pipe(ends), 0);
        self.delay_ = ends[0];
        ++self.delays;
        const int result = ::sd_bus_reply_method_return(call, "h", ends[1]);
        ::close(ends[1]);
        return result;
    }

    void serve()
    {
        while (!hasEnded_) {
            while (::sd_bus_process(bus_, nullptr) > 0) {
            }
            ::sd_bus_wait(bus_, 10'000);
            if (!isSleepNear_.exchange(false))
                continue;
            emitSleep(true);
            pollfd delay{delay_, POLLIN, 0};
            EXPECT_EQ(::poll(&delay, 1, 10'000), 1) << "the program holds up the machine";
            ::close(delay_);
            emitSleep(false);
        }
    }

    void emitSleep(int isNear)
    {
        ::sd_bus_emit_signal(bus_, "/org/freedesktop/login1", "org.freedesktop.login1.Manager",
                             "PrepareForSleep", "b", isNear);
        ::sd_bus_flush(bus_);
    }

    static constexpr sd_bus_vtable methods[] = {
        SD_BUS_VTABLE_START(0), SD_BUS_METHOD("Inhibit", "ssss", "h", inhibit, SD_BUS_VTABLE_UNPRIVILEGED),
        SD_BUS_VTABLE_END};
    const BusDaemon daemon_{"DBUS_SYSTEM_BUS_ADDRESS"};
    sd_bus *bus_ = nullptr;
    std::thread thread_;
    std::atomic<bool> hasEnded_ = false;
    std::atomic<bool> isSleepNear_ = false;
    int delay_ = -1;
};

} // namespace

TEST(LinuxSessionTest, HoldsUpSleepUntilAllHaveHeard)
{
    int argc = 0;
    QCoreApplication application(argc, nullptr);
    SleepService service;
    LinuxMachine machine;
    Session &session = machine.session();
    EXPECT_TRUE(session.isActive());
    const auto awaitDelay = [&](int number) {
        while (service.delays < number)
            QCoreApplication::processEvents();
    };
    awaitDelay(1);

    std::vector<bool> changes;
    Observations observations;
    observations.observe(Session::asleepChanged, &session, [&](const Notification &) {
        changes.push_back(session.isAsleep());
        if (!session.isAsleep())
            machine.mainLoop().stop();
    });
    service.sleepAndWake();
    machine.mainLoop().run();
    EXPECT_EQ(changes, (std::vector<bool>{true, false}));
    awaitDelay(2);
}

TEST(LinuxSessionTest, StartsAlthoughItsServiceNeverAnswers)
{
    int argc = 0;
    QCoreApplication application(argc, nullptr);
    qputenv("SYSTEMD_BUS_TIMEOUT", "infinity");
    const BusDaemon daemon("DBUS_SYSTEM_BUS_ADDRESS");
    const Bus service(::sd_bus_open_system);
    ASSERT_GE(::sd_bus_request_name(service.get(), "org.freedesktop.login1", 0), 0);
    LinuxMachine machine;
    EXPECT_FALSE(machine.session().isAsleep());
}

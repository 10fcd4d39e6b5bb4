#pragma once

#include "Output/Driver/KextMonitor.h"
#include "Output/Driver/VirtualDesktopTask.h"

#include <atomic>
#include <mutex>

/// Posted on the main thread each time the master driver was found.
extern const Platform::NotificationName MasterDriverInterfaceConnectedNotification;

/// The program's one client of the master driver. Its callers never see a result: without a connection an
/// operation does nothing, a failing call writes one log line. Task records and the resets of keyboard and
/// mouse may be sent from any thread, all else from the main one.
class MasterDriverInterface : public Platform::Object
{
public:
    /// Created on first use, which must be on the main thread; brings the driver with it.
    static MasterDriverInterface &sharedInterface();

    MasterDriverInterface();

    bool isConnected() const { return connection_.load() != nullptr; }
    /// The next operation opens the driver again.
    void close();

    void resetCorvaneMasterDriver();
    void resetVirtualKeyboard();
    void resetVirtualMouse();
    /// Injected input flows while the virtual nubs are started.
    void startVirtualNubs();
    void stopVirtualNubs();

    /// The one exception: it answers false when the driver could not make the device.
    bool addVirtualDevice(QByteArrayView definition, quint64 options);
    void removeVirtualDevice(QByteArrayView definition);
    void setVirtualDeviceReportingPolicy(QByteArrayView policy);
    void setVirtualDeviceReport(QByteArrayView report);

    /// The holder is the block whose keys they are, by any number of its own.
    void transmitCorvaneTaskInfo(const TaskRecord &taskInfo, quint64 holder = 0);
    /// Whole records, in calls of at most 256.
    void transmitCorvaneTaskData(QByteArrayView taskData, quint64 holder = 0);

private:
    struct Connection {
        std::unique_ptr<Platform::ServiceConnection> dataPort;
        std::atomic<bool> isOpen = false;
        /// The transmission thread may open it while the main thread closes it. `isOpen` must end up as the
        /// driver has it.
        std::mutex openingOrClosing;
    };

    void serviceMatch(const std::shared_ptr<Platform::Service> &service);
    std::shared_ptr<Connection> openServiceIfNeeded();
    Platform::ResultCode call(quint32 method, std::initializer_list<quint64> scalars = {},
                              QByteArrayView structure = {});

    KextMonitor monitor_;
    Platform::Observations observations_;
    /// Whoever calls the driver keeps the connection alive, also while another one takes its place.
    std::atomic<std::shared_ptr<Connection>> connection_;
};

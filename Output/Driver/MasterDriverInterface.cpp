#include "Output/Driver/MasterDriverInterface.h"

#include "Output/Driver/CorvaneTask.h"
#include "Output/Driver/MasterDriver.h"
#include "Output/Driver/VirtualDeviceRecords.h"

#include "Platform/Log.h"

using namespace Platform;
using Method = MasterDriver::Method;

const NotificationName
    MasterDriverInterfaceConnectedNotification("MasterDriverInterfaceConnectedNotification");

namespace
{

void logResult(ResultCode kernResult)
{
    if (kernResult != resultSuccess)
        logFailed("kernResult == 0", formatted("%d", qint32(kernResult)));
}

void logDeviceResult(ResultCode kernResult)
{
    if (kernResult != resultSuccess)
        logFailed("kernResult == 0", formatted("0x%08X", kernResult));
}

} // namespace

MasterDriverInterface &MasterDriverInterface::sharedInterface()
{
    static const auto driver = MasterDriver::load();
    static MasterDriverInterface shared;
    return shared;
}

MasterDriverInterface::MasterDriverInterface() : monitor_({{"IOProviderClass", MasterDriver::className}})
{
    observations_.observe(KextMonitorMatchNotification, &monitor_, [this](const Notification &notification) {
        serviceMatch(KextMonitor::matchedService(notification));
    });
}

void MasterDriverInterface::serviceMatch(const std::shared_ptr<Service> &service)
{
    const auto connection = std::make_shared<Connection>();
    if (const ResultCode result = service->open(0, connection->dataPort)) {
        logLine(formatted("0x%08X", result));
        return;
    }
    close();
    connection_ = connection;
    post(MasterDriverInterfaceConnectedNotification, this);
}

std::shared_ptr<MasterDriverInterface::Connection> MasterDriverInterface::openServiceIfNeeded()
{
    const auto connection = connection_.load();
    if (!connection || connection->isOpen)
        return connection;
    const std::lock_guard lock(connection->openingOrClosing);
    const quint64 scalar = MasterDriver::openValue;
    if (connection->dataPort->call(Method::Open, {&scalar, 1}) != resultSuccess)
        return nullptr;
    connection->isOpen = true;
    return connection;
}

void MasterDriverInterface::close()
{
    if (const auto connection = connection_.load()) {
        const std::lock_guard lock(connection->openingOrClosing);
        connection->isOpen = false;
        connection->dataPort->call(Method::Close);
    }
}

ResultCode MasterDriverInterface::call(quint32 method, std::initializer_list<quint64> scalars,
                                       QByteArrayView structure)
{
    const auto connection = openServiceIfNeeded();
    return connection ? connection->dataPort->call(method, scalars, structure) : resultSuccess;
}

void MasterDriverInterface::resetCorvaneMasterDriver() { logResult(call(Method::ResetDriver, {0})); }

void MasterDriverInterface::resetVirtualKeyboard() { logResult(call(Method::ResetKeyboard)); }

void MasterDriverInterface::resetVirtualMouse() { logResult(call(Method::ResetMouse)); }

void MasterDriverInterface::startVirtualNubs()
{
    logResult(call(Method::VirtualNubs, {MasterDriver::allNubs}));
}

void MasterDriverInterface::stopVirtualNubs() { logResult(call(Method::VirtualNubs, {0})); }

bool MasterDriverInterface::addVirtualDevice(QByteArrayView definition, quint64 options)
{
    ResultCode result = call(Method::AddDevice, {options}, definition);
    if (result == resultUnsupported) {
        result = call(Method::AddDeviceOlderForm, {}, definition);
        if (result == resultUnsupported)
            return false;
    }
    logDeviceResult(result);
    return result == resultSuccess;
}

void MasterDriverInterface::removeVirtualDevice(QByteArrayView definition)
{
    logDeviceResult(call(Method::RemoveDevice, {},
                         definition.first(std::min(VirtualDeviceDefinition::headLength, definition.size()))));
}

void MasterDriverInterface::setVirtualDeviceReportingPolicy(QByteArrayView policy)
{
    logDeviceResult(call(Method::ReportingPolicy, {}, policy));
}

void MasterDriverInterface::setVirtualDeviceReport(QByteArrayView report)
{
    logDeviceResult(call(Method::Report, {}, report));
}

void MasterDriverInterface::transmitCorvaneTaskInfo(const TaskRecord &taskInfo, quint64 holder)
{
    transmitCorvaneTaskData(taskInfo.bytes(), holder);
}

void MasterDriverInterface::transmitCorvaneTaskData(QByteArrayView taskData, quint64 holder)
{
    while (!taskData.isEmpty()) {
        const QByteArrayView piece = taskData.first(std::min(CorvaneTask::longestData, taskData.size()));
        logResult(call(Method::TaskRecords, {quint64(piece.size() / TaskRecord::size), holder}, piece));
        taskData = taskData.sliced(piece.size());
    }
}
